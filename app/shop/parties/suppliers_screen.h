#pragma once

#include "engine/views/view.h"

// "/fournisseurs": whom the shop buys from.
struct SupplierListScreen {
    View build(Context& context) const;
};
