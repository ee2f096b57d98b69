#pragma once

#include "app/kit/actions.h"
#include "engine/views/overlay.h"

// Small panels that hang at the button which opened them. A click elsewhere, Escape, or a choice closes them.

// Frames the content and shows it under a name for screen readers; corners as in `popover`.
void showAnchoredPopover(const Context& button, const QString& name, View content, QPointF buttonCorner = {1, 1},
                         QPointF panelCorner = {1, 0});

// The menu closes before an entry acts, so that dialogs of the action open on the screen itself. A line parts the
// groups.
struct MenuList {
    std::vector<std::vector<Action>> groups;
    double width = 0;  // that of its texts when 0
    View build(Context& context) const;
};

// The menu of further actions on a record. Without entries it keeps its room.
struct ActionsMenuButton {
    std::vector<Action> actions;
    QString label = "Actions";  // its tooltip, and what is spoken
    bool isRound = false;
    View build(Context& context) const;
};
