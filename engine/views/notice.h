#pragma once

#include "engine/views/view.h"

// Shown above everything, in the room that the host keeps for notices: the newest beside those that are there, or
// above them. It goes after its time, which stands still while the pointer rests on it; `closeOverlay` from within ends
// it earlier.
struct Notice {
    View content;
    Millis time = 5s;
};
void showNotice(const Context& from, Notice notice);
