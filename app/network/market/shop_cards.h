#pragma once

#include "app/records/listings.h"
#include "engine/views/view.h"

// Other shops among what the market shows. A tap opens their page.

struct StockHolders {  // who has a model in stock, below its listings or instead of them
    QString model;
    bool areListingsFound = false;
    View build(Context& context) const;
};

struct ShopsToFollow {
    bool operator==(const ShopsToFollow&) const = default;
    View build(Context& context) const;
};
