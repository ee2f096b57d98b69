#pragma once

#include "engine/views/view.h"

// The top of the network's pages and of the dashboard in a narrow window: the product's sign, which opens the menu.

struct BrandMarkButton {
    double size = 30;
    bool hasName = true;
    bool operator==(const BrandMarkButton&) const = default;
    View build(Context& context) const;
};

struct NetworkAppBar {
    bool operator==(const NetworkAppBar&) const = default;
    View build(Context& context) const;
};
