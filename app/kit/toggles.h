#pragma once

#include "engine/views/tap.h"

struct Theme;

// Yes or no. Without an action they only show how it stands.

struct LabeledSwitchRow {
    QString label;
    bool isOn = false;
    std::function<void(bool isOn)> onChanged = {};
    QString spokenLabel = {};  // the label when empty
    View build(Context& context) const;
};

struct CheckBox {
    bool isChecked = false;
    QString label = {};
    std::function<void(bool isChecked)> onChanged = {};
    View build(Context& context) const;
};

// Its square, for something larger that is tapped.
View checkMark(bool isChecked, const TapState& state, const Theme& theme);
