#pragma once

#include "engine/views/view.h"

// "/stock/7": one product in the depot, device by device, how it has moved, and what can be done with it.
struct StockReferenceScreen {
    qint64 productId = 0;
    class State;
    static OpenedPart open();
};

// "/stock": what lies in the depot that is looked at, how it has moved, and every way in and out.
struct StockScreen {
    class State;
    static OpenedPart open();
};

// "/imei": what is known of a device by its number, before one buys it. A wide window shows the shop's own below.
struct DeviceVerificationScreen {
    QString number = {};  // checked at once
    class State;
    static OpenedPart open();
};
