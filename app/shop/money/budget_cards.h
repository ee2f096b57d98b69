#pragma once

#include "engine/views/view.h"

// The shop's money at a glance.

struct BudgetStockTiles {  // "Mon budget" and "En stock", for the dashboard
    View build(Context& context) const;
};
