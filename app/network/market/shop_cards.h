#pragma once

#include "app/network/services/feed.h"
#include "engine/views/view.h"

// Other shops among what the market shows, and what stands there when nothing is found. A tap opens a shop's page.

struct StockHolders {  // who has a model in stock, below its listings or instead of them
    QString model;
    bool areListingsFound = false;
    View build(Context& context) const;
};

struct NothingFound {  // in place of the listings, which the filters may hide
    FeedChoice choice;
    View build(Context& context) const;
};

struct ShopsToFollow {
    bool operator==(const ShopsToFollow&) const = default;
    View build(Context& context) const;
};
