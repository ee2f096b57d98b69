#pragma once

#include "engine/views/view.h"

// Every device that the shop ever held, found by its number.
struct DeviceParkList {
    View build(Context& context) const;
};
