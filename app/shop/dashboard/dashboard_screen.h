#pragma once

#include "engine/views/view.h"

// "/tableau-de-bord": how the shop is doing today.
struct DashboardScreen {
    View build(Context& context) const;
};
