#pragma once

#include "engine/views/view.h"

// "/notifications": what happened that concerns the user, and the ways to it.
struct NotificationsScreen {
    class State;
    static OpenedPart open();
};
