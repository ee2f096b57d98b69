#pragma once

#include "engine/views/view.h"

// The menu of narrow windows: it slides in beside the pages, opened from the left edge or by a button.
struct MenuDrawerHost {
    bool isOn = false;  // otherwise only the child is there
    View child;
    class State;
    static OpenedPart open();
};

void openSideMenu(const Providers& providers);
