/*
 * Draws the small tappable shapes of a form or a filter bar, and the row that lets them scroll
 * sideways. ChoicePill takes its colours from colorsOf and wraps its content in InSightAtFirst.
 * ChipRow's state provides the Strip with the scroll control of the row, and InSightAtFirst looks
 * that Strip up from below, so a selected pill can bring itself into sight without the row knowing
 * which one it is. Nothing here holds the choice itself: it comes in with the view, and taps only
 * call back.
 */
#include "app/kit/chips.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/scroll.h"
#include "engine/views/tab_stops.h"

namespace {

// The border stays an invalid QColor for the looks that have no outline.
struct ChipColors {
    QColor fill, ink, border;
};

// OutlinedFilter leaves the switch by break and gets its colours from the two returns at the end.
// There the state shows in ink and border alone, with nothing filled.
ChipColors colorsOf(ChipLook look, bool isOn, const Theme& theme) {
    switch (look) {
        case ChipLook::Pill:
            if (isOn) return {theme.accent, theme.onAccent, {}};
            return {theme.secondary, theme.mutedText, {}};
        case ChipLook::Filter: {
            if (!isOn) return {Qt::transparent, theme.foreground, {}};
            const auto [fill, ink] = tinted(theme.accent, theme.background, 0.12);  // grey is for the pointer
            return {fill, ink, {}};
        }
        case ChipLook::OutlinedFilter: break;
    }
    if (isOn) return {Qt::transparent, theme.accent, theme.accent};
    return {Qt::transparent, theme.foreground, theme.border};
}

// The scroll position of one row of chips. It is always the same object, so that no part is built again for it.
struct Strip {
    // Shared by the Scroll of a ChipRow and the pills inside it, which find it through Provide.
    ScrollControl scroll = {};
    bool operator==(const Strip&) const { return true; }
};

// Wraps a child and scrolls to it once, when it is opened. A selection made later doesn't move the
// row.
struct InSightAtFirst {
    bool isWanted = false;
    View child;
    class State;
};

class InSightAtFirst::State final : public ViewState<InSightAtFirst> {
    void opened() override {
        // Waits for the frame, since a place to jump to exists only once the row is laid out.
        // ChoiceField puts its pills in a Wrap, without a ChipRow, so this lookup also runs where
        // no row has provided a Strip.
        if (view().isWanted) afterFrame([this] { context().find<Strip>().scroll.jumpTo(context()); });
    }
    View build(Context&) override { return view().child; }
};

}  // namespace

View ChoicePill::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // A value in isSelected wins over isChecked; with neither, the pill is a plain button and
    // counts as off.
    const bool isOn = isSelected.value_or(isChecked.value_or(false));
    auto [fill, ink, border] = colorsOf(look, isOn, theme);
    // Without onTap the pill is disabled and its ink is half faded. The refused border is set
    // after that, so it keeps its full colour and replaces the border of the look.
    if (!onTap) ink = faded(ink, 0.5);
    if (!onTap && isOn) fill = faded(fill, 0.5);
    if (isRefused) border = theme.destructive;
    const bool isPill = look == ChipLook::Pill;
    const double height = isPill ? 34 : 28, radius = isPill ? height / 2 : theme.controlRadius;
    const View mark = leading           ? View{Box{.width = 16, .height = 16, .child = Aligned{.child = leading}}}
                      : !icon.isEmpty() ? View{Icon{icon, 14, ink}}
                                        : View{};
    const TextStyle style{.size = isPill ? theme.text.small : 12.8, .weight = 500, .color = ink, .maxLines = 1};
    // Measured in the very style of the label, or the room kept for the longest one would not fit
    // it. It becomes the least width of the text, so the pill doesn't grow when the count arrives.
    const double least = longest.isEmpty() ? 0 : measureText(longest, style, context.find<TextDefaults>()).width();
    const View content = Box{
        .height = height,
        .maxWidth = 280,
        .padding = {isPill ? 14.0 : 10.0, 0},
        .child = Row{.gap = gap4, .children = {mark, Shrinking{Box{.minWidth = least, .child = Text{label, style}}}}}};
    const bool isFilled = isPill && isOn;
    const auto choose = [context, onTap = onTap] {
        noteEntry(context);
        onTap();
    };
    // The role depends on whether the optional holds a value, not on the value: an isSelected of
    // false still makes a radio button. The child's text is hidden from screen readers because
    // spokenLabel, or else the label, already says it.
    const View surface = Tap{.onTap = actionIf(bool(onTap), choose),
                             .spokenLabel = spokenLabel.isEmpty() ? label : spokenLabel,
                             .role = isSelected  ? Role::Radio
                                     : isChecked ? Role::CheckBox
                                                 : Role::Button,
                             .isSelected = isOn,
                             .hidesChildText = true,
                             .tints = isFilled ? strongTints(theme.foreground) : theme.tapTints,
                             .radius = radius,
                             .child = InSightAtFirst{isSelected.value_or(false), content}};
    // On a filled pill, whose fill is the accent, an accent line would not stand out, so the
    // foreground is taken.
    const FocusLine line{isRefused ? theme.destructive : isFilled ? theme.foreground : theme.accent};
    return Row{.children = {Box{
                   .fill = fill, .border = {border}, .radius = radius, .child = Provide<FocusLine>{line, surface}}}};
}

// Only the left side has padding: the cross is a square as high as the chip and fills the right
// end. The text is what shrinks at the greatest width, so the cross keeps its size.
View RemovableChip::build(Context& context) const {
    const Theme& theme = themeOf(context);
    constexpr double height = 30;
    const View cross =
        Tap{.onTap = onRemove,
            .spokenLabel = "Retirer " + label,
            .tooltip = "Retirer",
            .radius = height / 2,
            .child = Box{.width = height, .height = height, .child = Aligned{.child = Icon{"x", 14, theme.mutedText}}}};
    const TextStyle style{.size = theme.text.small, .maxLines = 1};
    return Row{.children = {Box{.height = height,
                                .maxWidth = 260,
                                .padding = {gap12, 0, 0, 0},
                                .fill = theme.muted,
                                .radius = height / 2,
                                .child = Row{.children = {Shrinking{Text{label, style}}, cross}}}}};
}

// The height is that of a ChoicePill with the Pill look; change both together. It holds for an
// empty list, too.
View suggestionRow(std::vector<View> chips) { return Box{.height = 34, .child = ChipRow{std::move(chips)}}; }

class ChipRow::State final : public ViewState<ChipRow> {
    View build(Context& context) override {
        const View row = TabGroup{.child = Row{.gap = gap8, .children = view().chips}, .isChoice = view().isChoice};
        return Provide<Strip>{strip_, Scroll{.direction = Qt::Horizontal,
                                             .control = strip_.scroll,
                                             .cut = {themeOf(context).background, gap24},
                                             .child = row}};
    }
    // Lives in the state, so the row keeps its scroll position when its chips are built anew.
    const Strip strip_;
};
OpenedPart ChipRow::open() { return openState<ChipRow>(); }

View FilterBarDivider::build(Context& context) const {
    return Box{.padding = {gap4, 0}, .child = Box{.width = 1, .height = 28, .fill = themeOf(context).border}};
}

View SegmentTabs::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QColor plate = theme.isDark ? theme.border : theme.background;
    Row segments{};
    // Icons are either left out altogether or given for every label, as they are read at the same
    // index. A selected index outside the labels marks no segment.
    for (int i = 0; i < int(labels.size()); ++i) {
        const bool isSelected = i == selected;
        const QColor ink = isSelected ? theme.foreground : theme.mutedText;
        const View icon = icons.empty() ? View{} : Icon{icons[i], 16, ink};
        const View text = Text{labels[i], {.weight = 500, .color = ink}};
        segments.children.push_back(Box{
            .fill = isSelected ? plate : QColor{Qt::transparent},
            .radius = 6,
            .shadow = isSelected ? Shadow{faded(Qt::black, 0.078), 2, 1} : Shadow{},
            .child = Tap{
                .onTap = [onChanged = onChanged, i] { onChanged(i); },
                .role = Role::Tab,
                .isSelected = isSelected,
                .tints = isSelected ? TapTints{} : theme.tapTints,
                .radius = 6,
                .child = Box{.height = 26, .padding = {gap8, 0}, .child = Row{.gap = 6, .children = {icon, text}}}}});
    }
    // The height adds up from the parts: 26 for a segment and 3 of padding above and below make
    // 32.
    return Row{.children = {Box{.height = 32,
                                .padding = 3,
                                .fill = theme.muted,
                                .radius = theme.controlRadius,
                                .child = TabGroup{.child = segments, .isChoice = true}}}};
}
