#pragma once

#include "app/shop/counter/sale_form_state.h"

// What is taken off a sale, and the tax on it.
struct DiscountTaxBlock {
    SaleFormState* sale;
    SaleTotals totals;
    bool isInPercent = true;
    QString error = {};
    bool operator==(const DiscountTaxBlock&) const = default;
    View build(Context& context) const;
};
View discountSection(SaleFormState& sale);  // the same, folded away until it is wanted
