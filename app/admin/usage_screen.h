#pragma once

#include "engine/views/view.h"

// "/admin/usage": what the program is used for.
struct AdminUsageScreen {
    View build(Context& context) const;
};
