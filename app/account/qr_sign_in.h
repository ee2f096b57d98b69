#pragma once

#include "engine/views/view.h"

// A code for the phone on which the user is signed in already: scanned there, it signs in this computer too.
struct QrSignInPanel {
    std::function<void()> onUseNumber;
    class State;
    static OpenedPart open();
};
