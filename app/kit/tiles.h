#pragma once

#include "engine/views/tap.h"

// Rows of things to do or choose, and the frame that such rows and records share.

struct ActionTile {
    QString icon = {};
    QString title;
    QString subtitle = {};
    QString value = {};  // at the end
    View trailing = {};
    bool hasChevron = false;             // it leads to a page or a sheet
    std::optional<bool> isChosen = {};   // among others, of which one holds
    std::optional<bool> isChecked = {};  // by itself
    bool isDestructive = false;
    std::function<void()> onTap = {};
    Role role = Role::Button;  // unless it is chosen or checked
    View build(Context& context) const;
};

enum class Dividers { None, Indented, Full };

struct TileGroup {
    Dividers dividers = Dividers::Full;
    std::vector<View> tiles;
    View build(Context& context) const;
};

// For lists that build only the rows in sight: one row of `count` within a frame that the list draws.
View groupedRow(View row, int index, int count, Dividers dividers = Dividers::Full);
