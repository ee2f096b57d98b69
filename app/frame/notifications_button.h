#pragma once

#include "engine/views/view.h"

// The way to the notifications, with how many are unread. It asks for that now and then while it is there.
struct NotificationsButton {
    bool operator==(const NotificationsButton&) const = default;
    class State;
    static OpenedPart open();
};
