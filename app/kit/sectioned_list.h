#pragma once

#include "app/kit/message_state.h"

// Rows under headings, for example by day. A heading stays in sight while its section scrolls below it.

struct ListSection {
    QString title;
    int count = 0;
    std::function<View(int)> row;
};

struct SectionedList {
    View header = {};
    LoadState state = {};
    std::function<void()> onRetry;
    std::vector<ListSection> sections;
    MessageState empty;
    std::function<void()> onNearEnd = {};
    View footer = {};  // below the last section
    View build(Context& context) const;
};
