#pragma once

#include "engine/views/view.h"

// What narrows the feed: all of these show and change the one choice that the feed and the search share.

struct FeedFilterButton {  // tells it in short, and opens the rest
    bool operator==(const FeedFilterButton&) const = default;
    View build(Context& context) const;
};

View feedFilterChips(Context& context);  // each is taken away with a tap; nothing without any

struct FeedFilterColumn {  // beside the listings in a wide window
    bool operator==(const FeedFilterColumn&) const = default;
    class State;
    static OpenedPart open();
};

struct FeedOrderField {
    bool operator==(const FeedOrderField&) const = default;
    View build(Context& context) const;
};
