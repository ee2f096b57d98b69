#pragma once

#include "app/kit/actions.h"
#include "engine/views/view.h"

// The frame around the pages of whoever is signed in: in a wide window the sidebar and the section header. It stays the
// same tree on every page and at every width, so that no page loses what it holds.
struct Shell {
    bool isWide = true, isFramed = false;
    bool operator==(const Shell&) const = default;
    View build(Context& context) const;
};

// Whether the page that is shown has one in a wide window.
bool isPageFramed(Context& context);

// Around most screens of whoever is signed in. With actions a round button floats above the screen: it runs the only
// one, or asks which. In a narrow window the bottom bar stands below.
struct PageFrame {
    View child;
    int selectedTab = -1;  // of the bottom bar
    std::vector<Action> actions = {};
    QString actionsTitle = "Que voulez-vous faire ?";
    bool isBarOverlaid = false;  // where the bar floats: over the screen instead of below it
    View build(Context& context) const;
};
