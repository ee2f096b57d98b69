#pragma once

#include "engine/views/view.h"

// A switch for whether other shops may learn which models this one has. Empty for users who own no shop.
struct NetworkVisibilityCard {
    class State;
    static OpenedPart open();
};
