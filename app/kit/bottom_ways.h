#pragma once

#include "app/kit/actions.h"

// What can be done with a record, in sight at the foot of its narrow page.
struct BottomWays {
    std::vector<Action> ways;
    View build(Context& context) const;
};
