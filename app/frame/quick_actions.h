#pragma once

#include "app/kit/actions.h"

// What sellers do many times a day, one step away from every page, for whoever may.
std::vector<Action> quickActionsFor(const Context& context);

bool canScanImei(const Context& context);
Task<void> scanImeiAndCheck(Context from);
