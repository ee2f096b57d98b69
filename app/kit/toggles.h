#pragma once

#include "engine/views/view.h"

struct Switch {
    bool isOn = false;
    QString label;  // spoken
    std::function<void(bool isOn)> onChanged = {};
    View build(Context& context) const;
};

struct CheckBox {
    bool isChecked = false;
    QString label = {};  // beside it, and part of what can be tapped
    std::function<void(bool isChecked)> onChanged = {};
    View build(Context& context) const;
};

struct LabeledSwitchRow {
    QString label;
    bool isOn = false;
    std::function<void(bool isOn)> onChanged = {};
    View build(Context& context) const;
};
