#pragma once

#include "engine/views/view.h"

// The foot of narrow windows: three places to go, and the menu button, which offers the quick actions and, held down,
// the rest.
struct BottomBar {
    QString path;  // of the page above it
    View build(Context& context) const;

    static double height(const Context& context);  // where it lies over the page
};

void openNetworkSheet(const Context& from);
