#pragma once

#include "engine/views/view.h"

// Whether other shops may learn which models this one has. Nothing for whoever owns no shop.
struct NetworkVisibilityCard {
    class State;
    static OpenedPart open();
};
