#pragma once

#include "engine/views/view.h"

// Signs in with the identity that the user has with Apple, and opens an account for one that is new. To be shown where
// the platform offers it.
struct AppleSignInButton {
    class State;
    static OpenedPart open();
};
