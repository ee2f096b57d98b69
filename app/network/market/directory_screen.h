#pragma once

#include "engine/views/view.h"

// "/boutiques": the shops of the network, as the service ranks them.
struct ShopDirectoryScreen {
    View build(Context& context) const;
};
