#pragma once

#include "engine/views/view.h"

// Plays a recorded voice within its message. It is fetched when it is first heard.
struct VoiceNotePlayer {
    QString address;
    qint64 seed = 0;  // of its curve
    bool isOwn = false;
    class State;
    static OpenedPart open();
};
