#pragma once

#include <any>

#include "engine/views/view.h"

// Which location shows which screen. Answered by app/routes.cpp, the one place that knows all screens.

View screenAt(const QString& location, const std::any& extra = {});
bool hasScreen(const QString& path);  // false for sections that are yet to come

Task<void> openStockEntry(Context from);  // goods that arrive, whichever page is open

View workBesideScreens();  // shows nothing, and goes on whichever screen is open
