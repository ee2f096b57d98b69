#pragma once

#include "engine/views/view.h"

// The pages before the shop.

// In a wide window: what the product does on the left, the page on the right, and the way to the other entry page.
struct AuthPageFrame {
    QString title, subtitle;
    View notice = {};
    QString prompt, linkLabel, linkPath;
    View form;
    View build(Context& context) const;
};

// From one entry page to another. What was typed is given up only after a question.
void goToEntryPage(const Context& from, const QString& path);

// Between the parts of a centred page: less in low windows.
struct PageGap {
    double height = 24;
    bool operator==(const PageGap&) const = default;
};

// Stands above what a narrow entry page asks for.
struct EntryHeading {
    QString title, text = {};
    View build(Context& context) const;
};

// A short page in the middle of its place. It scrolls where it doesn't fit.
struct CentredPage {
    QString title = {}, subtitle = {};
    std::function<void()> onBack = {};
    std::vector<View> children;
    View foot = {};  // stays in sight
    View build(Context& context) const;
};
