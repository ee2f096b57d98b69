#pragma once

#include "engine/views/view.h"

// One conversation: a page of its own, or a part of the wide messaging page.
struct ConversationScreen {
    qint64 id = 0;
    QString title;  // until it is known who it is with
    bool isEmbedded = false;
    std::function<void()> onLeave = {};  // back, or once it is put away; a page of its own closes
    class State;
    static OpenedPart open();
};
