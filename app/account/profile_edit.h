#pragma once

#include "engine/views/view.h"

// The user's card, as other sellers see it.

// "/compte/modifier"
struct ProfileEditScreen {
    class State;
    static OpenedPart open();
};

// The same within the account's page. A narrow window shows something else there, until something is begun.
struct ProfileCard {
    View insteadWhenNarrow;
    class State;
    static OpenedPart open();
};
