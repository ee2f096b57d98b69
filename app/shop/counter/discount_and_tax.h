#pragma once

#include "app/shop/counter/open_sale.h"

// What is taken off a sale, and the tax on it.
struct DiscountTaxBlock {
    OpenSale* sale;
    SaleTotals totals;
    bool isExchanged = false;  // then the client pays what was agreed on, and a discount would change nothing about it
    bool isInPercent = true;
    QString error = {};
    bool operator==(const DiscountTaxBlock&) const = default;
    View build(Context& context) const;
};
View discountSection(OpenSale& sale);  // the same, folded away until it is wanted
