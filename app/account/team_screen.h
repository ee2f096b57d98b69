#pragma once

#include "engine/views/view.h"

// "/equipe": who works in the shop, and what they may open.
struct TeamScreen {
    class State;
    static OpenedPart open();
};
