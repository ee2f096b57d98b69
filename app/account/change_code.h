#pragma once

#include "engine/views/view.h"

// Choosing another secret code. The user's other devices have to sign in again.

// A page of its own: the only one open to somebody whose code was given by the shop's owner.
struct ChangeCodeScreen {
    class State;
    static OpenedPart open();
};

// The same in a dialog: see showAdaptiveSheet.
struct ChangeCodeSheet {
    class State;
    static OpenedPart open();
};
