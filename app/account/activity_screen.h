#pragma once

#include "engine/views/view.h"

// "/equipe/activite": what everybody did in the shop, day by day.
struct ActivityScreen {
    class State;
    static OpenedPart open();
};
