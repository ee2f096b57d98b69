#pragma once

#include "engine/views/view.h"

// Remembers a part, so that it can be brought into sight later.
struct Landmark {
    std::shared_ptr<Context> target;  // empty when nobody looks for the part any more
    View child;
    View build(Context& context) const;
};
