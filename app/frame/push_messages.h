#pragma once

#include "engine/views/view.h"

// Shows nothing, and sees to it that push messages reach whoever is signed in, where the platform has them. One that
// the user opens leads to the notifications.
struct PushMessages {
    bool operator==(const PushMessages&) const = default;
    class State;
    static OpenedPart open();
};
