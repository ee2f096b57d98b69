#pragma once

#include "engine/views/view.h"

// Articles to be bought again. It takes no room while there are none.
struct LowStockCard {
    View build(Context& context) const;
};
void openLowStock(const Context& from);  // in the depot that the user works with
