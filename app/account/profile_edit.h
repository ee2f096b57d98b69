#pragma once

#include "engine/views/view.h"

// The user's card, as other sellers see it.

// "/compte/modifier"
struct ProfileEditScreen {
    class State;
    static OpenedPart open();
};

// The same within the account's page.
struct ProfileCard {
    class State;
    static OpenedPart open();
};
