#pragma once

#include "engine/tasks.h"

class Context;

// How much money the shop works with. It begins with the amount that is known.
Task<void> showBudgetForm(Context from, std::optional<qint64> amount = {});
