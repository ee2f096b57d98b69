#pragma once

#include "engine/views/view.h"

// Shown above everything at the lower right edge, the newest lowest. It goes after its time, which stands still while
// the pointer rests on it; `closeOverlay` from within ends it earlier.
struct Notice {
    View content;
    Millis time = 5s;
};
void showNotice(const Context& from, Notice notice);
