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
    std::function<void()> onTap;
    View build(Context& context) const;
};

// A filter in force.
struct RemovableChip {
    QString label;
    std::function<void()> onRemove;
    View build(Context& context) const;
};

// In a narrow window on one line that scrolls sideways: the one that is selected is in sight when it opens.
struct ChipRow {
    std::vector<View> chips;
    class State;
    static OpenedPart open();
};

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
