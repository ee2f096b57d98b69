#pragma once

#include "engine/views/view.h"

// "/compte": who the user is, and what they can change.
struct AccountScreen {
    View build(Context& context) const;
};
