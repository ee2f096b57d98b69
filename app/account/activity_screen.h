#pragma once

#include "engine/views/view.h"

// "/equipe/activite": what everybody did in the shop.
struct ActivityScreen {
    View build(Context& context) const;
};
