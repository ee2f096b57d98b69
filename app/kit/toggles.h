#pragma once

#include "engine/views/view.h"

// Yes or no. Without an action they only show how it stands.

struct LabeledSwitchRow {
    QString label;
    bool isOn = false;
    std::function<void(bool isOn)> onChanged = {};
    View build(Context& context) const;
};

struct CheckBox {
    bool isChecked = false;
    QString label = {};
    std::function<void(bool isChecked)> onChanged = {};
    View build(Context& context) const;
};
