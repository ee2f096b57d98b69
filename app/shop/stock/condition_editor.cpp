/*
 * Holds what is typed about a device's condition and builds the fields for it.
 * TypedCondition::fill() loads a record into the form, DeviceConditionEditor binds its controls to
 * that same object, and on saving refusals() is asked before condition() is read.
 */
#include "app/shop/stock/condition_editor.h"

#include "app/kit/choice_field.h"
#include "app/kit/theme.h"

TypedCondition::TypedCondition(FormState& form)
    : state{form, "etat"}, battery{form, "batterie"}, defects{form}, photo{form, "photo"} {}

void TypedCondition::fill(const AppareilModel& device) {
    state.set(device.etat);  // a defective device stays one, though that can't be chosen here
    battery.setNumber(device.batterie);
    for (const QString& defect : device.defauts) defects.add(defect);
    // An absent or empty photo sets nothing, so no blank picture counts as kept.
    if (device.photo && !device.photo->isEmpty()) photo.set({.kept = {*device.photo}});
}

DeviceCondition TypedCondition::condition() const {
    DeviceCondition known{.etat = (*state).value_or(QString{}), .defauts = defects.texts()};
    if (battery.number()) known.batterie = int(*battery.number());
    return known;
}

std::vector<std::pair<FormField, QString>> TypedCondition::refusals() const {
    // Three digits still allow 999, so the limit is checked here: 100 passes and 101 is refused.
    // An empty field passes too, as an empty optional is never greater than a number.
    return {{battery, battery.number() > 100 ? "Entre 0 et 100 %." : ""}};
}

static View stateField(const TypedCondition& typed) {
    ChoiceField<std::optional<QString>> field{.label = "État", .choice = typed.state, .isOptional = true};
    for (const ConditionChoice& choice : conditionChoices()) field.options.push_back({choice.code, choice.label});
    return field;
}

View DeviceConditionEditor::build(Context&) const {
    const View battery = LabelledTextField{
        .label = "Batterie (%)", .control = typed->battery, .hint = "89", .formatters = {keepDigits(), atMost(3)}};
    const View photo = hasPhoto ? View{PhotoPicker{.photos = typed->photo, .label = "Photo"}} : View{};
    return Column{.gap = gap24, .children = {stateField(*typed), battery, DefectsField{&typed->defects}, photo}};
}
