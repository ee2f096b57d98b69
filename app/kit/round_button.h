#pragma once

#include "app/kit/actions.h"

// Floats above a page, for the one thing most often done there.
struct RoundButton {
    QString icon, label;
    std::function<void()> onTap;
    View build(Context& context) const;
};

// A narrow window has it above the page's lower right corner. In a low one it would cover what is read there, and
// stands in the page's own bar instead: see BarButton.
struct CornerButton {
    View child;
    RoundButton button;  // none without an action
    View build(Context& context) const;
};

// The same button in the page's own bar, where a CornerButton would cover too much.
struct BarButton {
    View build(Context& context) const;
};

// Runs the only action, or asks which. In a wide window the page itself has room for buttons.
struct FloatingActions {
    View child;
    std::vector<Action> actions;
    QString title = "Que voulez-vous faire ?";
    View build(Context& context) const;
};
