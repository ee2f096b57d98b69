#pragma once

#include "engine/tasks.h"

class Context;

// Messages arrive in the conversation that each seller has with the support.
Task<void> writeToAllSellers(Context from);
Task<void> writeToAccount(Context from, qint64 id, QString name);
