#pragma once

#include "engine/views/view.h"

// What surrounds a page in a wide window: the menu on its left, and the bar above it that says where one is.

struct Sidebar {
    QString path;  // of the page that is shown
    bool isCounterView = false;
    bool operator==(const Sidebar&) const = default;
    View build(Context& context) const;
};

struct SectionHeaderBar {
    QString path;
    bool operator==(const SectionHeaderBar&) const = default;
    View build(Context& context) const;
};
