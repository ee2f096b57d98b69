#pragma once

#include <QBrush>

#include "engine/views/close_guard.h"
#include "engine/views/motion.h"

// One of the pages of a stack. Its content keeps its state as long as its key stays in the stack.
struct Page {
    quint64 key;
    View content;
    Transition transition = Transition::page;
    CloseGuards guards = {};  // gathers those within
};

// Shows the last of its pages. Those below sleep: they keep their widgets, texts, scroll offsets and focus, but
// are neither built nor laid out until they are shown again. A page may hold another stack.
//
// A new last page comes in by its transition, and one that is taken off goes by it. A page that is moved to the end is
// shown at once.
struct PageStack {
    std::vector<Page> pages;
    QBrush background = {};  // of every page, so that none shows through another
    bool isFramed = false;   // pages come and go at once when this changes with them, as their area does then
    class State;
    static OpenedPart open();
};
