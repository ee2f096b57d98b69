#pragma once

#include "app/kit/buttons.h"
#include "engine/tasks.h"

class Context;

// One thing to do or to choose, described once: menus, sheets, rows and buttons all offer the same.
struct Action {
    QString label, icon = {};
    std::function<void()> onTap = {};
    QString subtitle = {};
    bool isDestructive = false;
    QString whyNot = {};  // why it can't be done now: it stays in sight and says so
    bool isBusy = false;
    bool isMain = false;  // what most come for
};

// Within a sheet, which closes before it acts: whatever an action shows then stands on the screen itself.
struct ActionRows {
    std::vector<Action> actions;
    View build(Context& context) const;
};

std::function<void()> closingFirst(const Context& overlay, std::function<void()> action);

// Above the screen. Gives the place of the chosen one, which has begun by then.
Task<std::optional<int>> openActionSheet(Context from, QString title, std::vector<Action> actions);

std::vector<AppButton> buttonsFor(const std::vector<Action>& actions);
