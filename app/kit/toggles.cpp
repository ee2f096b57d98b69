#include "app/kit/toggles.h"

#include "app/kit/theme.h"
#include "engine/views/box.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/tap.h"

namespace {

std::function<void()> flipped(bool isOn, const std::function<void(bool)>& onChanged) {
    if (!onChanged) return {};
    return [isOn, onChanged] { onChanged(!isOn); };
}

View track(bool isOn, bool isEnabled, const Theme& theme) {
    constexpr double width = 36, height = 20, knob = 16;
    const QColor knobFill = isOn ? theme.onAccent : theme.isDark ? theme.mutedText : theme.card;
    const QColor fill = isOn ? theme.accent : mixed(theme.foreground, theme.background, 0.25);
    return Box{.width = width,
               .height = height,
               .padding = 2,
               .fill = isEnabled ? fill : faded(fill, 0.5),
               .radius = height / 2,
               .child = Placed{.x = isOn ? 1.0 : 0.0,
                               .child = Box{.width = knob, .height = knob, .fill = knobFill, .radius = knob / 2}}};
}

}  // namespace

View Switch::build(Context& context) const {
    return Tap{.onTap = flipped(isOn, onChanged),
               .spokenLabel = label,
               .role = Role::Switch,
               .isSelected = isOn,
               .radius = 10,
               .child = track(isOn, bool(onChanged), themeOf(context))};
}

View LabeledSwitchRow::build(Context& context) const {
    const Theme& theme = themeOf(context);
    return Tap{.onTap = flipped(isOn, onChanged),
               .spokenLabel = label,
               .role = Role::Switch,
               .isSelected = isOn,
               .hidesChildText = true,
               .radius = theme.controlRadius,
               .child = Box{.minHeight = theme.controlHeight,
                            .child = Row{.gap = gap12,
                                         .children = {Expanded{Text{label}}, track(isOn, bool(onChanged), theme)}}}};
}

View CheckBox::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const double opacity = onChanged ? 1 : 0.5;
    const View square = Box{.width = 18,
                            .height = 18,
                            .fill = isChecked ? faded(theme.accent, opacity) : theme.card,
                            .border = {isChecked ? QColor{} : faded(theme.mutedText, opacity)},
                            .radius = 5,
                            .child = isChecked ? View{Placed{.child = Icon{"check", 14, theme.onAccent}}} : View{}};
    const View text = label.isEmpty() ? View{} : Shrinking{Text{label, {.color = faded(theme.foreground, opacity)}}};
    return Row{.children = {Tap{.onTap = flipped(isChecked, onChanged),
                                .spokenLabel = label,
                                .role = Role::CheckBox,
                                .isSelected = isChecked,
                                .hidesChildText = true,
                                .radius = 5,
                                .child = Row{.gap = gap8, .children = {square, text}}}}};
}
