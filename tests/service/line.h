#pragma once

#include "engine/clock.h"

// The line between the program and the sample service, which all answers share. A new service has a perfect one.
struct ServiceLine {
    Millis delay{0};         // before an answer begins to arrive
    int bytesPerSecond = 0;  // no limit when 0
    qint64 carried = 0;      // bytes of answers so far
};
extern ServiceLine serviceLine;
