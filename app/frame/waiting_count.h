#pragma once

#include "engine/views/view.h"

// How much waits where an entry of a menu leads, see Destination.
struct WaitingCount {
    qint64 (*count)(Context&) = nullptr;
    bool operator==(const WaitingCount&) const = default;
    View build(Context& context) const;
};
