/*
 * Draws switches and check boxes, whose state belongs to the caller. toggle wraps either one in a
 * Tap that reports the opposite of the value it was built with; the mark changes once the caller
 * builds it again with the new value. The look functions receive the TapState and draw track or
 * checkMark from it, with shaded giving the colours for pressed, hovered and disabled.
 */
#include "app/kit/toggles.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"

namespace {

// Only the mark changes its look for the pointer and the keyboard, not the whole row.
View toggle(const Context& context, Role role, const QString& label, bool isOn,
            const std::function<void(bool)>& onChanged, std::function<View(const TapState&)> look) {
    const auto flip = [context, isOn, onChanged] {
        // Noted first, so that onChanged has the last word if it calls forgetEntry.
        noteEntry(context);
        onChanged(!isOn);
    };
    // Switches off the theme's line around the whole row, since track and checkMark show focus
    // themselves.
    const FocusLine none{Qt::transparent, 0};
    return Provide<FocusLine>{none, Tap{.onTap = actionIf(bool(onChanged), flip),
                                        .spokenLabel = label,
                                        .role = role,
                                        .isSelected = isOn,
                                        .hidesChildText = true,
                                        .look = std::move(look)}};
}

QColor shaded(const QColor& color, const TapState& state, const Theme& theme) {
    // Disabled comes first, so a pointer over it changes nothing; pressed likewise wins over
    // hovered.
    if (!state.isEnabled) return faded(color, 0.5);
    return mixed(theme.foreground, color, state.isPressed ? 0.2 : state.isHovered ? 0.1 : 0);
}

View track(bool isOn, const TapState& state, const Theme& theme) {
    // The knob fills the height within the padding, 20 - 2 * 2 = 16, and travels 36 - 4 - 16 = 16
    // from off to on.
    constexpr double width = 36, height = 20, knob = 16, ring = 3;
    const QColor fill = isOn ? theme.accent : mixed(theme.foreground, theme.background, 0.25);
    const QColor knobFill = isOn ? theme.onAccent : theme.isDark ? theme.mutedText : theme.card;
    const View shown =
        Box{.width = width,
            .height = height,
            .padding = 2,
            .fill = shaded(fill, state, theme),
            .radius = height / 2,
            .child = Eased<double>{
                .value = isOn ? 1.0 : 0.0,
                .build = [=](double x) -> View {
                    return Aligned{.x = x,
                                   .child = Box{.width = knob, .height = knob, .fill = knobFill, .radius = knob / 2}};
                },
                .time = 120ms}};
    // The ring keeps its padding without focus, when the border has no colour, so the row doesn't
    // shift when focus arrives.
    return Box{.padding = ring,
               .border = {state.isFocused ? theme.accent : QColor{}, 2},
               .radius = height / 2 + ring,
               .child = shown};
}

}  // namespace

View checkMark(bool isChecked, const TapState& state, const Theme& theme) {
    // Focus replaces the shaded edge with the foreground at double width, so it also shows on a
    // checked box filled with the accent.
    const QColor edge =
        state.isFocused ? theme.foreground : shaded(isChecked ? theme.accent : theme.mutedText, state, theme);
    return Box{.width = 18,
               .height = 18,
               .fill = isChecked ? shaded(theme.accent, state, theme) : theme.card,
               .border = {edge, state.isFocused ? 2.0 : 1.0},
               .radius = 5,
               .child = isChecked ? View{Aligned{.child = Icon{"check", 14, theme.onAccent}}} : View{}};
}

View LabeledSwitchRow::build(Context& context) const {
    const QString& spoken = spokenLabel.isEmpty() ? label : spokenLabel;
    // The look is called later, with states that change after build has returned, so it holds
    // copies of the row and the theme.
    return toggle(
        context, Role::Switch, spoken, isOn, onChanged, [row = *this, theme = themeOf(context)](const TapState& state) {
            return Box{
                .minHeight = theme.controlHeight,
                .child = Row{.gap = gap12, .children = {Expanded{Text{row.label}}, track(row.isOn, state, theme)}}};
        });
}

View CheckBox::build(Context& context) const {
    return Row{.children = {toggle(context, Role::CheckBox, label, isChecked, onChanged,
                                   [box = *this, theme = themeOf(context)](const TapState& state) -> View {
                                       // Half strength when disabled, as shaded does for the mark.
                                       const QColor ink = faded(theme.foreground, state.isEnabled ? 1 : 0.5);
                                       return Row{.gap = gap8,
                                                  .children = {checkMark(box.isChecked, state, theme),
                                                               box.label.isEmpty()
                                                                   ? View{}
                                                                   : Shrinking{Text{box.label, {.color = ink}}}}};
                                   })}};
}
