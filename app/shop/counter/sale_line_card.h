#pragma once

#include "app/shop/counter/sale_form_state.h"

// One line of the sale form.
struct SaleLineCard {
    SaleFormState* sale;
    BasketLine line;
    bool isExchanged = false, marksMissingPrice = false;
    bool operator==(const SaleLineCard&) const = default;
    View build(Context& context) const;
};
