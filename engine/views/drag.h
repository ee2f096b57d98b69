#pragma once

#include "engine/views/view.h"

// Follows the pointer from where it went down, once it has moved a little. The parts within keep their taps.
struct Drag {
    std::function<bool(QPointF at)> mayStart = {};  // within the part; anywhere when left out
    std::function<void()> onStart = {};
    std::function<void(QPointF offset)> onMove = {};
    std::function<void(QPointF offset, QPointF speed)> onEnd = {};  // pixels a second
    std::function<void()> onTap = {};
    std::function<void()> onDoubleTap = {};
    View child;
    static OpenedPart open();
};
