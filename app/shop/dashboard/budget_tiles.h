#pragma once

#include "engine/views/view.h"

// "Mon budget" and "En stock"
struct BudgetStockTiles {
    View build(Context& context) const;
};
