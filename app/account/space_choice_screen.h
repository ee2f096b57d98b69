#pragma once

#include "engine/views/view.h"

// For those who work in several shops: which one it is now.
struct SpaceChoiceScreen {
    class State;
    static OpenedPart open();
};
