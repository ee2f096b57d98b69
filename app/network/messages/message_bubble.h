#pragma once

#include "app/network/services/unsent_messages.h"
#include "engine/views/view.h"

// One message: what others wrote is shown as it is, whatever it looks like.
struct MessageBubble {
    MessageModel message;
    QByteArray photo = {};  // where it needn't be loaded
    std::function<void()> onDelete = {};
    View build(Context& context) const;
};

// One of the user's own that is on its way, or that hasn't arrived.
struct UnsentBubble {
    UnsentMessage message;
    std::function<void()> onRetry, onGiveUp;
    View build(Context& context) const;
};
