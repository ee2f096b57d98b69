#pragma once

#include "app/records/listings.h"
#include "engine/views/view.h"

// What the network looks for, pays and sells: every line of it leads to a search or to a listing.

struct MarketNews {  // of today, one section open at a time
    bool operator==(const MarketNews&) const = default;
    class State;
    static OpenedPart open();
};

struct MarketTrends {  // of the season, likewise
    bool operator==(const MarketTrends&) const = default;
    class State;
    static OpenedPart open();
};
