#pragma once

#include "engine/views/view.h"

// Where a client stands in front of the seller: products to click or phones to scan on the left, the basket on the
// right.
struct CounterScreen {
    class State;
    static OpenedPart open();
};

// "/ventes": what the shop has sold.
struct SalesListScreen {
    View build(Context& context) const;
};
