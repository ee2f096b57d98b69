#pragma once

#include "engine/views/view.h"

// "/parrainage": the user's code, and who signed up with it.
struct ReferralScreen {
    class State;
    static OpenedPart open();
};
