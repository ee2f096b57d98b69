#pragma once

#include "engine/views/view.h"

// Two short fields of a form on one line, or one below the other in a narrow window.
struct FieldPair {
    View first, second;
    View build(Context& context) const;
};
