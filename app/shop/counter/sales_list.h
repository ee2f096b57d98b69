#pragma once

#include "engine/views/view.h"

// "/ventes": what the shop has sold.
struct SalesListScreen {
    View build(Context& context) const;
};
