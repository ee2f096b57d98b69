#pragma once

#include "engine/views/view.h"

// "/commandes/:id": one order and its next step.
struct OrderDetailScreen {
    qint64 id = 0;
    View build(Context& context) const;
};
