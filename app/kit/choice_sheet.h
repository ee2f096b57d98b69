#pragma once

#include "engine/tasks.h"

class Context;

// A few things to do or choose, above the screen. Gives the place of the chosen one.
struct Choice {
    QString label, icon = {}, description = {};
    bool isDestructive = false;
};
Task<std::optional<int>> openChoiceSheet(Context from, QString title, std::vector<Choice> choices);
