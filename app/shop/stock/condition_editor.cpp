#include "app/shop/stock/condition_editor.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/choice_field.h"
#include "app/kit/theme.h"
#include "app/shop/parts/device_labels.h"

namespace {

constexpr size_t mostDefects = 10;

QStringList textsOf(const std::vector<FormText>& defects) {
    QStringList texts;
    for (const FormText& defect : defects)
        if (const QString text = defect.trimmed(); !text.isEmpty()) texts += text;
    return texts;
}

}  // namespace

TypedCondition::TypedCondition(FormState& form)
    : state{form, "etat"}, battery{form, "batterie"}, defects{form, "defauts"}, photo{form, "photo"}, form_{form} {}

void TypedCondition::fill(const AppareilModel& device) {
    const QString known = device.etat.value_or(QString{});
    if (!conditionLabel(known).isEmpty()) state.set(known);
    battery.setNumber(device.batterie);
    for (const QString& defect : device.defauts) addDefect(defect);
    if (device.photo && !device.photo->isEmpty()) photo.set({.kept = {*device.photo}});
}

DeviceCondition TypedCondition::condition() const {
    DeviceCondition known{.etat = (*state).value_or(QString{}), .defauts = textsOf(*defects)};
    if (battery.number()) known.batterie = int(*battery.number());
    return known;
}

std::vector<std::pair<FormField, QString>> TypedCondition::refusals() const {
    return {{battery, battery.number() > 100 ? "Entre 0 et 100 %." : ""}};
}

void TypedCondition::addDefect(const QString& text) {
    std::vector<FormText> all = *defects;
    all.push_back({form_, QString{"defauts.%1"}.arg(all.size())});
    all.back().setText(text);
    defects.set(std::move(all));
}

void TypedCondition::removeDefect(size_t index) {
    std::vector<FormText> all = *defects;
    all.erase(all.begin() + index);
    for (size_t i = index; i < all.size(); ++i) all[i].rename(QString{"defauts.%1"}.arg(i));
    defects.set(std::move(all));
}

// --- The editor

namespace {

View stateField(const TypedCondition& typed) {
    ChoiceField<std::optional<QString>> field{.label = "État", .choice = typed.state, .isOptional = true};
    for (const ConditionChoice& choice : conditionChoices) field.options.push_back({choice.code, choice.label});
    return field;
}

View defectField(const Context& context, TypedCondition* typed, size_t index) {
    const QString number = QString::number(index + 1);
    const auto remove = [context, typed, index] {
        noteEntry(context);
        typed->removeDefect(index);
    };
    return LabelledTextField{.label = "Défaut " + number,
                             .control = (*typed->defects)[index],
                             .hint = "batterie : état batterie",
                             .trailing = FieldButton{"x", "Retirer le défaut " + number, remove}};
}

View moreDefects(TypedCondition* typed) {
    const auto add = [typed](const QString& text) {
        return [typed, text] {
            typed->addDefect(text);
            if (text.isEmpty()) typed->defects->back().focus();
        };
    };
    const QStringList known = textsOf(*typed->defects);
    std::vector<View> chips{ChoicePill{.label = "Autre défaut", .icon = "plus", .onTap = add({})}};
    for (const QString& usual : usualDefects)
        if (!known.contains(usual)) chips.push_back(ChoicePill{.label = usual, .onTap = add(usual)});
    if (typed->defects->size() >= mostDefects) chips.clear();
    return FieldWithError{.label = typed->defects->empty() ? "Défauts" : "",
                          .field = Wrap{.gap = gap8, .rowGap = gap8, .children = std::move(chips)},
                          .entry = typed->defects};
}

}  // namespace

View DeviceConditionEditor::build(Context& context) const {
    const View battery = LabelledTextField{
        .label = "Batterie (%)", .control = typed->battery, .hint = "89", .formatters = {keepDigits(), atMost(3)}};
    std::vector<View> fields{stateField(*typed), battery};
    for (size_t i = 0; i < typed->defects->size(); ++i) fields.push_back(defectField(context, typed, i));
    fields.push_back(moreDefects(typed));
    if (hasPhoto) fields.push_back(PhotoPicker{.photos = typed->photo, .label = "Photo"});
    return Column{.gap = gap24, .across = Across::Stretch, .children = std::move(fields)};
}
