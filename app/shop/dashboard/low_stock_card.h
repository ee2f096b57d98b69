#pragma once

#include "engine/views/view.h"

// Articles to be bought again. It takes no room while there are none.
struct LowStockCard {
    View build(Context& context) const;
};
