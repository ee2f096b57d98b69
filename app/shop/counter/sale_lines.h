#pragma once

#include "app/shop/counter/open_sale.h"

// The lines of a sale, one below the other. A new one comes into sight, and folds what is complete before it; but
// while somebody types in the sale, nothing moves.
struct SaleLines {
    OpenSale* sale;
    std::function<View(const BasketLine& line)> card;
    class State;
    static OpenedPart open();
};
