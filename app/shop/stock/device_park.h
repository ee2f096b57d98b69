#pragma once

#include "engine/views/view.h"

// Every device that the shop ever held, found by its number.
struct DeviceParkList {
    bool operator==(const DeviceParkList&) const = default;
    View build(Context& context) const;
};
