#pragma once

#include "engine/views/view.h"

// All that the window shows: the theme, the title bar, notices, and the pages in their frame.
struct AppRoot {
    class State;
    static OpenedPart open();
};

// Asked by the platform: false while the user is asked about what was typed, after which the window closes by itself.
extern const Provider<std::function<bool()>> mayCloseWindowProvider;
extern const Provider<std::function<bool()>> isWindowHeldProvider;  // something is unfinished; nobody is asked

// Set by the platform.
extern const Provider<bool> isSystemDarkProvider;
extern const Provider<bool> isWindowMinimisedProvider;
extern const Provider<bool> isKeyStoreMissingProvider;  // the session ends with the program
