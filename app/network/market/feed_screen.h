#pragma once

#include "engine/views/view.h"

// "/fil": the market of the day, and what the network publishes.
struct FeedScreen {
    View build(Context& context) const;
};
