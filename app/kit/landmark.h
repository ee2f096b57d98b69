#pragma once

#include "engine/views/view.h"

// For whoever brings a part into sight later.
struct Landmark {
    std::shared_ptr<Context> place;  // none: nobody looks for it any more
    View child;
    View build(Context& context) const;
};
