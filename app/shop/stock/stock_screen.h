#pragma once

#include "engine/views/view.h"

// "/stock": what lies in the depot that is looked at, how it has moved, and every way in and out.
struct StockScreen {
    class State;
    static OpenedPart open();
};
