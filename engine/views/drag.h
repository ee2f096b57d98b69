#pragma once

#include "engine/clock.h"
#include "engine/views/view.h"

// Follows the pointer from where it went down, once it has moved a little. Parts within keep their taps until then.
struct Drag {
    std::function<bool(QPointF at)> mayStart = {};  // within the part; anywhere when left out
    Millis holdTime = 0ms;                          // starts when held for so long, instead of by moving
    std::function<void()> onStart = {};
    std::function<void(QPointF offset)> onMove = {};
    std::function<void(QPointF offset, QPointF speed)> onEnd = {};  // pixels a second
    std::function<void()> onTap = {};
    std::function<void(QPointF at)> onDoubleTap = {};
    std::function<void(QPointF at, double factor)> onZoom = {};  // by two fingers or the wheel
    View child;
    static OpenedPart open();
};
