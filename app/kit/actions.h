#pragma once

#include "app/kit/buttons.h"

// One thing to do or to choose, described once: menus, sheets, rows and buttons all offer the same.
struct Action {
    QString label, icon = {};
    std::function<void()> onTap = {};
    QString subtitle = {};
    bool isDestructive = false;
    QString whyNot = {};  // why it can't be done now: the action is still listed, with this reason
    bool isBusy = false;
    bool isMain = false;  // what most come for
};

// Actions within a sheet. The sheet closes before an action runs, so that dialogs of the action open on the screen
// itself.
struct ActionRows {
    std::vector<Action> actions;
    View build(Context& context) const;
};

std::function<void()> closingFirst(const Context& overlay, std::function<void()> action);

// Offers the actions above the screen. Gives the index of the chosen one, which has begun by then.
Task<std::optional<int>> openActionSheet(Context from, QString title, std::vector<Action> actions);

std::vector<AppButton> buttonsFor(const std::vector<Action>& actions);
