#pragma once

#include "app/kit/actions.h"

// What sellers do many times a day, one step away from every page. A user gets the actions that are allowed to them.
std::vector<Action> quickActionsFor(const Context& context);

bool canScanImei(const Context& context);
Task<void> scanImeiAndCheck(Context from);
