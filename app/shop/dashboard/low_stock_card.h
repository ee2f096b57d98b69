#pragma once

#include "engine/views/view.h"

// What has to be bought again. It takes no room while there is nothing to say.
struct LowStockCard {
    View build(Context& context) const;
};
