#pragma once

#include "engine/tasks.h"

class Context;

// What sellers do many times a day, one step away from every page. Each is there once its screen is, for whoever may
// open it.
struct QuickAction {
    QString label, icon;
    std::function<void()> onTap;
};
std::vector<QuickAction> quickActionsFor(const Context& context);

bool canScanImei(const Context& context);
Task<void> scanImeiAndCheck(Context from);
