#include "app/shop/stock/condition_editor.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/chips.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "app/shop/parts/device_labels.h"
#include "engine/views/layout.h"
#include "engine/views/text_formatters.h"

namespace {

constexpr size_t mostDefects = 10;

std::vector<TextControl> controlsFor(const QStringList& texts) {
    std::vector<TextControl> controls;
    for (const QString& text : texts) controls.emplace_back().setText(text);
    return controls;
}

QStringList typedDefects(const TypedCondition& typed) {
    QStringList defects;
    for (const TextControl& defect : typed.defects)
        if (const QString text = defect.text().trimmed(); !text.isEmpty()) defects += text;
    return defects;
}

}  // namespace

TypedCondition TypedCondition::of(const AppareilModel& device) {
    TypedCondition typed;
    const QString state = device.etat.value_or(QString{});
    if (!conditionLabel(state).isEmpty()) typed.state = state;
    if (device.batterie) typed.battery.setText(QString::number(*device.batterie));
    typed.defects = controlsFor(device.defauts);
    if (device.photo && !device.photo->isEmpty()) typed.photo.kept = {*device.photo};
    return typed;
}

QString TypedCondition::batteryError() const {
    const QString level = battery.text().trimmed();
    bool isNumber = false;
    const int percent = level.toInt(&isNumber);
    return level.isEmpty() || (isNumber && percent >= 0 && percent <= 100) ? "" : "Entre 0 et 100 %.";
}

DeviceCondition TypedCondition::condition() const {
    DeviceCondition known{.etat = state.value_or(QString{}), .defauts = typedDefects(*this)};
    const QString level = battery.text().trimmed();
    if (!level.isEmpty() && batteryError().isEmpty()) known.batterie = level.toInt();
    return known;
}

// --- The editor

namespace {

struct Editor {
    Context context;
    DeviceConditionEditor settings;

    TypedCondition& typed() const { return *settings.typed; }
    QString errorOf(const QString& field) const { return settings.errorOf ? settings.errorOf(field) : QString{}; }
    void changed() const {
        noteEntry(context);
        callSafely(settings.onChanged);
    }

    View states() const {
        std::vector<View> chips;
        for (const ConditionChoice& choice : conditionChoices) {
            const bool isSelected = typed().state == choice.code;
            chips.push_back(
                ChoicePill{.label = choice.label, .isSelected = isSelected, .onTap = [*this, isSelected, choice] {
                               typed().state = isSelected ? std::nullopt : std::optional{choice.code};
                               changed();
                           }});
        }
        return FieldWithError{.label = "État",
                              .field = Wrap{.gap = gap8, .rowGap = gap8, .children = std::move(chips)},
                              .error = errorOf("etat")};
    }

    View battery() const {
        const QString refusal = typed().batteryError();
        return LabelledTextField{.label = "Batterie (%)",
                                 .control = typed().battery,
                                 .hint = "89",
                                 .error = refusal.isEmpty() ? errorOf("batterie") : refusal,
                                 .formatters = {keepDigits(), atMost(3)},
                                 .onChanged = [*this](const QString&) { callSafely(settings.onChanged); }};
    }

    View defect(size_t index) const {
        const QString number = QString::number(index + 1);
        const auto remove = [*this, index] {
            typed().defects.erase(typed().defects.begin() + index);
            changed();
        };
        return LabelledTextField{.label = "Défaut " + number,
                                 .control = typed().defects[index],
                                 .hint = "batterie : état batterie",
                                 .error = errorOf(QString{"defauts.%1"}.arg(index)),
                                 .trailing = FieldButton{"x", "Retirer le défaut " + number, remove},
                                 .onChanged = [*this](const QString&) { callSafely(settings.onChanged); }};
    }

    void add(const QString& text) const {
        if (typed().defects.size() >= mostDefects) return;
        typed().defects.emplace_back().setText(text);
        if (text.isEmpty()) typed().defects.back().focus();
        changed();
    }

    View moreDefects() const {
        const QStringList known = typedDefects(typed());
        std::vector<View> chips{ChoicePill{.label = "Autre défaut", .icon = "plus", .onTap = [*this] { add({}); }}};
        for (const QString& usual : usualDefects)
            if (!known.contains(usual))
                chips.push_back(ChoicePill{.label = usual, .onTap = [*this, usual] { add(usual); }});
        if (typed().defects.size() >= mostDefects) chips.clear();
        return FieldWithError{.label = typed().defects.empty() ? "Défauts" : "",
                              .field = Wrap{.gap = gap8, .rowGap = gap8, .children = std::move(chips)},
                              .error = errorOf("defauts")};
    }

    View photo() const {
        return PhotoPicker{.photos = typed().photo,
                           .label = "Photo",
                           .error = errorOf("photo"),
                           .onChanged = [*this](PickedPhotos photos) {
                               typed().photo = std::move(photos);
                               callSafely(settings.onChanged);
                           }};
    }
};

}  // namespace

View DeviceConditionEditor::build(Context& context) const {
    const Editor editor{context, *this};
    std::vector<View> fields{editor.states(), editor.battery()};
    for (size_t i = 0; i < typed->defects.size(); ++i) fields.push_back(editor.defect(i));
    fields.push_back(editor.moreDefects());
    if (hasPhoto) fields.push_back(editor.photo());
    return Column{.gap = gap24, .across = Across::Stretch, .children = std::move(fields)};
}
