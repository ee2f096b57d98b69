#pragma once

#include "engine/views/view.h"

// A part that can be dragged. The drag begins once the pointer has moved a little while pressed; until then parts
// within keep their taps.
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
