#pragma once

#include "app/records/messages.h"
#include "engine/views/view.h"

// One message: what others wrote is shown as it is, whatever it looks like.
struct MessageBubble {
    MessageModel message;
    std::function<void()> onDelete = {};
    View build(Context& context) const;
};
