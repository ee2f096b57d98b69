#pragma once

#include "engine/views/view.h"

// The terms of use, for everybody to read.
struct TermsScreen {
    bool operator==(const TermsScreen&) const = default;
    View build(Context& context) const;
};
