#pragma once

#include "engine/views/close_guard.h"
#include "engine/views/overlay.h"

// The parts that the host of overlays puts around their content.

// Moves its child to its position within all the room there is.
struct Positioned {
    OverlayPosition position;
    double heightShare = 1;
    View child;
    static OpenedPart open();
};

// Lies over all that stands below, keeps clicks and keys from it and returns the focus in the end.
struct ModalBarrier {
    QColor fill;
    bool isLeaving = false;
    bool movesByArrows = false;
    std::function<void(CloseBy)> onClose;  // the user asks for it
    Positioned child;
    static OpenedPart open();
};
