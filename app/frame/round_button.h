#pragma once

#include "engine/views/view.h"

// Floats above a page, for the one thing most often done there.
struct RoundButton {
    QString icon, label;
    std::function<void()> onTap;
    View build(Context& context) const;
};
