#pragma once

#include "engine/views/view.h"

// "/achats": what the shop bought, from whom, and what is still to be paid.
struct PurchasesScreen {
    View build(Context& context) const;
};
