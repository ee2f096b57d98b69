#pragma once

#include "engine/providers.h"

// Two ways of working: the management view starts on the dashboard, the counter view on the grid of models to sell.

extern const Provider<bool> counterViewProvider;  // whether the counter view holds

void switchWorkingView(const Providers& providers);  // and goes to where the other one starts

// Goes to the counter and says so, in a wide window where the counter view holds.
bool openCounterIfCounterView(const Providers& providers);
