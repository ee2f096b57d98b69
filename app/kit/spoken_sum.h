#pragma once

#include "engine/views/view.h"

// For a sum that changes while one types or scans elsewhere: screen readers say it once it has stood still, and not
// when it appears.
struct SpokenSum {
    View child;
    class State;
    static OpenedPart open();
};
