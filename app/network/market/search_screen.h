#pragma once

#include "engine/views/view.h"

// "/recherche": who publishes a model and who has it; until something is typed, what is worth looking up.
struct MarketSearchScreen {
    View build(Context& context) const;
};
