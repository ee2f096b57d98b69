#pragma once

#include "app/kit/form.h"

// How many pieces there are. All that is typed stays in sight, so that a device's number isn't taken for the beginning
// of it.
struct QuantityField {
    QString label;
    FormNumber control;
    QString help = {};
    bool takesFocus = false;
    std::function<void(const QString& text)> onChanged = {};
    std::function<void()> onSubmitted = {};
    View build(Context& context) const;
};

// Asks when there are more pieces than a shop moves at once. Whoever has mistyped goes back to the field.
Task<bool> isQuantityMeant(Context page, FormNumber quantity);
