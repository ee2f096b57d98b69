#pragma once

#include "engine/views/view.h"

// Parts that can be folded away.

// Two lines of a long text, and "Voir plus" when there is more.
struct ExpandableText {
    QString text;
    class State;
    static OpenedPart open();
};

// A label that shows and hides what follows it. The owner may force it open, to show an error within, but never closed.
struct DetailsSection {
    QString closedLabel, openLabel;
    bool isOpen = false;
    bool isButton = false;  // across the whole width, instead of a line of text
    QString closedHint = {};
    std::function<void(bool isOpen)> onToggled = {};  // for an owner who shows it again after a while without it
    View child;
    class State;
    static OpenedPart open();
};
