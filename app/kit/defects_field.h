#pragma once

#include "app/kit/device_condition.h"
#include "app/kit/form.h"

// The defects of a device, in stock as on offer: a line for each.
class TypedDefects {
public:
    static constexpr size_t most = 10;

    explicit TypedDefects(FormState& form) : lines{form, "defauts"}, form_{form} {}
    QStringList texts() const;
    void add(const QString& text) const;
    void remove(size_t index) const;

    const FormChoice<std::vector<FormText>> lines;

private:
    FormState& form_;
};

// Up to ten of them, with the usual ones at hand.
struct DefectsField {
    const TypedDefects* typed;
    QStringList usual = usualDefects;
    QString help = {};
    QString addLabel = {};  // instead of "Autre défaut", where it says all of itself
    View build(Context& context) const;
};
