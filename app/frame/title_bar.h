#pragma once

#include "engine/views/view.h"

struct Theme;

// The window's own title bar, on every screen: it moves the window, and ends with the buttons that the system would
// show.
struct WindowTitleBar {
    bool operator==(const WindowTitleBar&) const = default;
    View build(Context& context) const;
};

inline constexpr double titleBarHeight = 40;
QColor chromeBackground(const Theme& theme);  // of the title bar and the sidebar
