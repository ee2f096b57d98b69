/*
 * Draws rows that can be tapped, chosen or checked, and the frame that joins them. groupedRow
 * tells a row through RowLayout which corners to round and puts a divider above it; ActionTile
 * reads that layout to pick its height, padding and tap outline. TileGroup does this for the tiles
 * it holds, while lists that draw their own frame call groupedRow directly.
 */
#include "app/kit/tiles.h"

#include "app/kit/cards.h"
#include "app/kit/theme.h"
#include "app/kit/toggles.h"
#include "engine/views/tab_stops.h"

View ActionTile::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const RowLayout& layout = context.find<RowLayout>();
    const QColor ink = isDestructive ? theme.destructive : theme.foreground;
    const auto secondary = [&theme](const QString& text, int maxLines) -> View {
        return Text{text, {.size = theme.text.small, .color = theme.mutedText, .maxLines = maxLines}};
    };

    const View texts = Column{.children = {Text{title, {.weight = 500, .color = ink, .maxLines = 2}},
                                           subtitle.isEmpty() ? View{} : secondary(subtitle, 2)}};
    const View chosen =
        !isChosen ? View{}
                  : Icon{*isChosen ? "circle-check" : "circle", 18, *isChosen ? theme.accent : theme.mutedText};
    // Given a plain state, since the row around it takes the tap.
    const View box = isChecked ? checkMark(*isChecked, {}, theme) : View{};
    const View line =
        Row{.gap = gap12,
            .children = {box, icon.isEmpty() ? View{} : Icon{icon, 16, isDestructive ? ink : theme.mutedText},
                         Expanded{texts}, value.isEmpty() ? View{} : Shrinking{secondary(value, 1)}, trailing, chosen,
                         hasChevron ? Icon{"chevron-right", 16, theme.mutedText} : View{}}};
    // 8 more in a group: 44 with the pointer, 56 where touched.
    const View padded = Box{.minHeight = layout.isGrouped ? theme.controlHeight + 8 : theme.controlHeight,
                            .padding = {layout.isGrouped ? gap16 : gap12, gap8},
                            .child = line};
    if (!onTap) return padded;
    // A chosen state wins over a checked one, in the role as in isSelected. In a group the outline
    // follows the frame's corners.
    return Tap{.onTap = onTap,
               .role = isChosen    ? Role::Radio
                       : isChecked ? Role::CheckBox
                                   : role,
               .isSelected = isChosen.value_or(isChecked.value_or(false)),
               .radius = layout.isGrouped ? layout.radius : Corners{theme.controlRadius},
               .child = padded};
}

View TileGroup::build(Context& context) const {
    const Theme& theme = themeOf(context);
    Column lines{};
    std::vector<View> present;
    // Empty views go before counting; otherwise an absent last tile would take the rounded
    // corners, and dividers would be drawn for nothing.
    std::ranges::copy_if(tiles, std::back_inserter(present), [](const View& tile) { return bool(tile); });
    const int count = int(present.size());
    if (count == 0) return {};
    for (int i = 0; i < count; ++i) lines.children.push_back(groupedRow(present[i], i, count, dividers));
    return Box{.padding = 1,
               .fill = theme.card,
               .border = {theme.hairline},
               .radius = theme.cardRadius,
               .child = ArrowRows{lines}};
}

namespace {

struct RowLine {
    double indent = 0;
    bool operator==(const RowLine&) const = default;
    View build(Context& context) const {
        return Box{.padding = {indent, 0, 0, 0}, .child = Box{.height = 1, .fill = themeOf(context).hairline}};
    }
};

struct GroupedRow {
    View row;
    int index, count;
    View build(Context& context) const {
        // One less than the frame, whose padding is 1: 11 inside a radius of 12. A single row is
        // both first and last and rounds all four corners.
        const double round = themeOf(context).cardRadius - 1;
        const double top = index == 0 ? round : 0, bottom = index == count - 1 ? round : 0;
        return Provide<RowLayout>{{true, {top, top, bottom, bottom}}, row};
    }
};

}  // namespace

View groupedRow(View row, int index, int count, Dividers dividers) {
    const View grouped = GroupedRow{std::move(row), index, count};
    if (index == 0 || dividers == Dividers::None) return grouped;
    // 44 is the row's padding of 16, an icon of 16 and the gap of 12, so the line starts where the
    // title does.
    return Column{.children = {RowLine{dividers == Dividers::Indented ? 44.0 : 0.0}, grouped}};
}
