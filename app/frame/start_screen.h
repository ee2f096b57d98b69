#pragma once

#include <QColor>

#include "engine/views/view.h"

// The picture while the program starts: the product's sign among what a phone shop sells. It closes by itself in time
// for the first page.
struct StartScreen {
    class State;
    static OpenedPart open();
};

inline const QColor startScreenDark{0x17, 0x17, 0x17};  // its first frame
