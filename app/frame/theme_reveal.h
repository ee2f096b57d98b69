#pragma once

#include "app/kit/theme.h"

// Changes between light and dark: the old look lies over the new one and is cut away by a growing circle, or fades when
// the change came from elsewhere. It fades, too, where the menu comes or goes with a page.
struct ThemeReveal {
    Theme theme;
    bool isFramed = false;
    View child;
    class State;
    static OpenedPart open();
};

struct ThemeToggleButton {
    bool operator==(const ThemeToggleButton&) const = default;
    View build(Context& context) const;
};
