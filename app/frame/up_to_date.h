#pragma once

#include "engine/views/view.h"

// Shows nothing, and sees to it that the screens show what is so now: for as long as the user looks at them, once the
// user comes back to them after a while, and once the service does.
struct UpToDate {
    bool operator==(const UpToDate&) const = default;
    class State;
    static OpenedPart open();
};
