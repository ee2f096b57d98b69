#pragma once

#include "engine/views/view.h"

// "/notifications": what happened that concerns the user.
struct NotificationsScreen {
    View build(Context& context) const;
};
