#pragma once

#include "engine/views/view.h"

// What the bars and menus around the pages hold.

// The product's sign, at the top of the dashboard in a narrow window. It opens the menu.
struct BrandMarkButton {
    bool operator==(const BrandMarkButton&) const = default;
    View build(Context& context) const;
};

// The way to the assistant, for shops that have her.
struct AssistantButton {
    bool operator==(const AssistantButton&) const = default;
    View build(Context& context) const;
};

// The way to the notifications, with how many are unread. It asks for that now and then while it is there.
struct NotificationsButton {
    bool operator==(const NotificationsButton&) const = default;
    class State;
    static OpenedPart open();
};

// How much waits where an entry of a menu leads, see Destination.
struct WaitingCount {
    qint64 (*count)(Context&) = nullptr;
    bool operator==(const WaitingCount&) const = default;
    View build(Context& context) const;
};
