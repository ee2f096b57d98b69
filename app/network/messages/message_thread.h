#pragma once

#include "engine/views/scroll.h"

// What was said in a conversation, the newest at the foot. What arrives meanwhile is shown as soon as the list of
// conversations tells of it.
struct MessageThread {
    qint64 conversation = 0;
    QString invitation = {};  // while nothing was said
    ScrollControl scroll = {};
    class State;
    static OpenedPart open();
};
