#pragma once

#include "app/shop/counter/open_sale.h"

// One line of the counter's basket: what it comes to, and unfolded its quantity, price and numbers.
struct BasketLineCard {
    OpenSale* sale;
    BasketLine line;
    bool isOpen = false, isExchanged = false, marksMissingPrice = false;
    bool operator==(const BasketLineCard&) const = default;
    View build(Context& context) const;
};

// A product's label with its storage apart, which is often all that tells two of them from each other.
struct ProductTitle {
    QString name, storage;
};
ProductTitle titleOf(const ProduitModel& product);
