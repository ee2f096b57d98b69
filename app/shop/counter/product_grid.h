#pragma once

#include "app/shop/counter/open_sale.h"

// The counter's left half: everything that can be sold, to be clicked into the basket.
struct ProductGrid {
    OpenSale* sale;
    bool isLow;  // a window with little room
    bool operator==(const ProductGrid&) const = default;
    class State;
    static OpenedPart open();
};
