#pragma once

#include "engine/views/view.h"

Task<void> confirmSignOut(Context from);  // asks first

// For pages that nothing else leads away from.
struct SignOutButton {
    View build(Context& context) const;
};
