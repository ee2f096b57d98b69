#pragma once

#include "engine/views/view.h"

// "/dettes": who owes the shop, whom it owes, and what to do about it.
struct DebtsScreen {
    View build(Context& context) const;
};
