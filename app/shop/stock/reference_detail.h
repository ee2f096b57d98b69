#pragma once

#include "engine/views/view.h"

// "/stock/7": one product in the depot, device by device, how it has moved, and what can be done with it.
struct StockReferenceScreen {
    qint64 productId = 0;
    class State;
    static OpenedPart open();
};
