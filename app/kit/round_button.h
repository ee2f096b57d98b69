#pragma once

#include "app/kit/actions.h"

// Floats above a page, for the one thing most often done there.
struct RoundButton {
    QString icon, label;
    std::function<void()> onTap;
    View build(Context& context) const;
};

// A narrow window has it above the page's lower right corner: it runs the only action, or asks which. In a wide one the
// page itself has room for buttons.
struct FloatingActions {
    View child;
    std::vector<Action> actions;
    QString title = "Que voulez-vous faire ?";
    View build(Context& context) const;
};
