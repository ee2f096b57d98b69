#pragma once

#include "engine/views/view.h"

// How the service is doing, on the administrators' dashboard.
struct ConsoleHome {
    class State;
    static OpenedPart open();
};
