#pragma once

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/chips.h"
#include "app/kit/text_fields.h"
#include "engine/views/tab_stops.h"

// One of a few in a form, all in sight. Nothing is chosen yet while the choice is none of them.
template <class T>
struct ChoiceField {
    struct Option {
        T value;
        QString label, icon = {};
        View mark = {};  // instead of the icon
    };
    QString label;
    FormChoice<T> choice;
    std::vector<Option> options;
    QString help = {};
    bool isOptional = false;  // a second tap takes the choice back

    View build(Context&) const {
        Wrap chips{.gap = 8, .rowGap = 8};
        for (const Option& option : options) {
            const bool isChosen = *choice == option.value;
            const T next = isChosen && isOptional ? T{} : option.value;
            chips.children.push_back(ChoicePill{.label = option.label,
                                                .isSelected = isChosen,
                                                .icon = option.icon,
                                                .leading = option.mark,
                                                .isRefused = !choice.error().isEmpty(),
                                                .onTap = [choice = choice, next] { choice.choose(next); }});
        }
        return FieldWithError{
            .label = label, .field = TabGroup{.child = chips, .isChoice = true}, .help = help, .entry = choice};
    }
};

// One of two that decides what the whole form is about, as wide as the form.
struct EitherField {
    QString first, second;
    FormChoice<bool> isFirst;

    View build(Context& context) const {
        const auto button = [&](const QString& label, bool isThisFirst) {
            return AppButton{
                .label = label, .isChosen = *isFirst == isThisFirst, .onTap = [context, choice = isFirst, isThisFirst] {
                    if (*choice == isThisFirst) return;
                    noteEntry(context);
                    choice.choose(isThisFirst);
                }};
        };
        return TabGroup{.child = buttonRow({button(first, true), button(second, false)}), .isChoice = true};
    }
};
