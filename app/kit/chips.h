#pragma once

#include "engine/views/view.h"

// Choices that stay in sight: filters, kinds, suggestions.

enum class ChipLook { Pill, Filter, OutlinedFilter };

// Without a state it only does something.
struct ChoicePill {
    QString label;
    std::optional<bool> isSelected = {};  // among others, of which one holds
    std::optional<bool> isChecked = {};   // by itself
    ChipLook look = ChipLook::Pill;
    QString icon = {};
    View leading = {};  // instead of the icon
    QString spokenLabel = {};
    QString longest = {};    // a label that has room from the start, where a count is still to come
    bool isRefused = false;  // what is chosen, or that nothing is
    std::function<void()> onTap;
    View build(Context& context) const;
};

// A filter in force.
struct RemovableChip {
    QString label;
    std::function<void()> onRemove;
    View build(Context& context) const;
};

// On one line that scrolls sideways where it is too long: the one that is selected is in sight when it opens.
struct ChipRow {
    std::vector<View> chips;
    bool isChoice = false;  // of one of them, which the arrows choose; filters are put in force and taken off by a tap
    class State;
    static OpenedPart open();
};

// Suggestions below a field, in room that is there before they come and after they go: what follows never moves.
View suggestionRow(std::vector<View> chips);

struct FilterBarDivider {
    View build(Context& context) const;
};

// One of a few views of the same thing.
struct SegmentTabs {
    std::vector<QString> labels;
    int selected = 0;
    std::function<void(int index)> onChanged;
    std::vector<QString> icons = {};  // before the labels
    View build(Context& context) const;
};
