#pragma once

#include "engine/views/view.h"

// The shop's counter: products to click or phones to scan on the left, the client's basket on the right.
struct CounterScreen {
    class State;
    static OpenedPart open();
};

// "/ventes": what the shop has sold.
struct SalesListScreen {
    View build(Context& context) const;
};
