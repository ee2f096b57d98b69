#pragma once

#include "engine/views/view.h"

// "/fil": the market of the day, and what the network publishes.
struct FeedScreen {
    View build(Context& context) const;
};

// "/recherche": who publishes a model and who has it; until something is typed, what is worth looking up.
struct MarketSearchScreen {
    View build(Context& context) const;
};

// "/boutiques": the shops of the network, as the service ranks them.
struct ShopDirectoryScreen {
    View build(Context& context) const;
};
