#pragma once

#include "engine/tasks.h"

class Context;

// One more shop for the same account, with a stock of its own. Once it is open the user works there.
Task<void> openNewShopDialog(Context from);
