#pragma once

#include "app/shop/counter/sale_form_state.h"

// The counter's left half: everything that can be sold, to be clicked into the basket.
struct ProductGrid {
    SaleFormState* sale;
    bool operator==(const ProductGrid&) const = default;
    class State;
    static OpenedPart open();
};
