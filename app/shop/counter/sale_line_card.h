#pragma once

#include "app/shop/counter/open_sale.h"

// One line of the sale form.
struct SaleLineCard {
    OpenSale* sale;
    BasketLine line;
    bool isExchanged = false, marksMissingPrice = false;
    bool operator==(const SaleLineCard&) const = default;
    View build(Context& context) const;
};
