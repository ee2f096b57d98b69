#pragma once

#include "engine/views/view.h"

// Signs in with the identity that the user has with Apple, and opens an account for one that is new. It is shown only
// where the platform offers this.
struct AppleSignInButton {
    class State;
    static OpenedPart open();
};
