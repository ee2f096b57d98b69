#pragma once

#include "engine/views/view.h"

// Around a page that shows messages: looks for new ones when it opens and whenever it comes back up.
struct FreshConversations {
    View child;
    class State;
    static OpenedPart open();
};

// Beside all pages: what others send is soon counted in the menus, and shown where it is looked at. Messages that fail
// are told, and those not sent yet are asked about before their user leaves.
struct NetworkNews {
    bool operator==(const NetworkNews&) const = default;
    View build(Context& context) const;
};
