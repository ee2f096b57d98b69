#pragma once

#include "engine/views/view.h"

// "/imei": what is known of a device by its number, before one buys it. A wide window shows the shop's own below.
struct DeviceVerificationScreen {
    QString number = {};  // checked at once
    class State;
    static OpenedPart open();
};
