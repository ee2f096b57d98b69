#pragma once

#include "app/shop/counter/sale_form_state.h"

// The counter's right half: who buys, what, and what it comes to.
struct CounterBasketPanel {
    SaleFormState* sale;
    bool isLow = false;  // in a low window the lines get the room of the totals
    class State;
    static OpenedPart open();
};

struct DiscountTaxBlock {
    SaleFormState* sale;
    SaleTotals totals;
    bool isInPercent = true;
    bool isExchange = false;  // a discount would change nothing
    QString error = {};
    bool operator==(const DiscountTaxBlock&) const = default;
    View build(Context& context) const;
};
View discountSection(SaleFormState& sale);  // the same, folded away until it is wanted
