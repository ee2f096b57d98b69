#pragma once

#include "engine/views/view.h"

// Pages beside each other, one at a time in sight. They follow the pointer and snap; only those in sight are built.
struct Pager {
    int index = 0;
    int count = 0;
    std::function<View(int index)> page;
    std::function<void(int index)> onIndex = {};  // by hand
    bool isLocked = false;
    class State;
    static OpenedPart open();
};
