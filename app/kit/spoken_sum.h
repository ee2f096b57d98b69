#pragma once

#include "engine/views/view.h"

// For a sum or a note that changes while one types or scans: screen readers say it once it has stood still, and not
// with a page that opens.
struct SpokenSum {
    View child;
    class State;
    static OpenedPart open();
};
