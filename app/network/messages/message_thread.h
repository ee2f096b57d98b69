#pragma once

#include "engine/views/scroll.h"

// What was said in a conversation, the newest at the foot, and below it what is on its way. What arrives meanwhile is
// shown as soon as the list of conversations tells of it, unless the user reads further up.
struct MessageThread {
    qint64 conversation = 0;
    QString invitation = {};  // while nothing was said
    ScrollControl scroll = {};
    std::function<void()> onFirstSent = {};  // the user's first words there
    class State;
    static OpenedPart open();
};
