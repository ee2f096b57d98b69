#pragma once

#include "engine/tasks.h"

class Context;

// Tells what is lost, asks for a proof that it is the user, and deletes the account.
Task<void> openAccountDeletion(Context from);
