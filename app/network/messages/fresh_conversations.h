#pragma once

#include "engine/views/view.h"

// Around a page that shows messages: looks every half minute for new ones, while that page is the one in sight.
struct FreshConversations {
    View child;
    class State;
    static OpenedPart open();
};
