#pragma once

#include "engine/views/view.h"

// How the service is doing, on the administrators' dashboard.
struct ConsoleHome {
    View build(Context& context) const;
};
