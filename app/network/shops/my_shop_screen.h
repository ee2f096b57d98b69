#pragma once

#include "engine/views/view.h"

// "/ma-boutique": the shop as others see it, and what its owner can change.
struct MyShopScreen {
    View build(Context& context) const;
};
