#pragma once

#include "engine/views/view.h"

// All that the window shows: the theme, the title bar, notices, and the pages in their frame.
struct AppRoot {
    class State;
    static OpenedPart open();
};

// Told by the platform.
extern const Provider<bool> isSystemDarkProvider;
extern const Provider<bool> isKeyStoreMissingProvider;  // the session ends with the program
