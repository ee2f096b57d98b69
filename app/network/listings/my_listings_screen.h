#pragma once

#include "engine/views/view.h"

// What the shop offers the network, and what became of it.
struct MyListingsScreen {
    bool operator==(const MyListingsScreen&) const = default;
    View build(Context& context) const;
};
