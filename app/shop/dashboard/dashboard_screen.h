#pragma once

#include "engine/views/view.h"

// "/tableau-de-bord": how the shop is doing today, and the ways to what is done all day.
struct DashboardScreen {
    class State;
    static OpenedPart open();
};
