#pragma once

#include "engine/views/view.h"

// "/commandes": what other shops order here, and what is ordered from them.
struct OrdersScreen {
    class State;
    static OpenedPart open();
};
