#pragma once

#include "engine/views/view.h"

// Where messages are written. What is typed stays until it is sent, also when the conversation is left.
struct MessageComposer {
    qint64 conversation = 0;
    QStringList quickReplies = {};
    double endSpace = 0;  // kept free beside the button that sends
    class State;
    static OpenedPart open();
};
