#pragma once

#include "engine/views/view.h"

// "/commandes/nouvelle": ordering from another shop.
struct OrderForm {
    View build(Context& context) const;
};
