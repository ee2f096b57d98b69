#pragma once

#include "engine/views/view.h"

// The foot of narrow windows: three places to go, and the menu button, which offers the quick actions and, held down,
// the rest.
struct BottomBar {
    int selected = -1;
    std::function<void(int position)> onTap;
    View build(Context& context) const;

    static double height(const Context& context);  // where it lies over the page
};

// Where its positions lead, for whoever is signed in.
QString pathOfTab(const Context& context, int position);

void openNetworkSheet(const Context& from);
