#pragma once

#include "app/shop/counter/open_sale.h"

// The counter's right half: who buys, what, and what it comes to.
struct CounterBasketPanel {
    OpenSale* sale;
    bool isLow = false;  // in a low window the lines get the room of the totals
    class State;
    static OpenedPart open();
};
