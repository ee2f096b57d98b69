#include "app/kit/tables.h"

#include "app/kit/theme.h"
#include "engine/views/box.h"
#include "engine/views/scroll.h"
#include "engine/views/tap.h"

namespace {

constexpr double headingHeight = 40, rowHeight = 48;

struct TableText {
    QString text;
    bool isAmount;
    bool operator==(const TableText&) const = default;
    View build(Context&) const { return Text{text, {.maxLines = 1, .equalFigures = isAmount}}; }
};

// Cells of one line, each as wide as its column.
View line(const std::vector<TableFrame::Heading>& headings, double height, const std::function<View(int)>& cell) {
    Row row{.gap = gap16};
    for (int i = 0; i < int(headings.size()); ++i) {
        const View placed = Placed{.x = headings[i].isAtEnd ? 1.0 : 0.0, .child = cell(i)};
        row.children.push_back(headings[i].width ? View{Box{.width = headings[i].width, .child = placed}}
                                                 : View{Expanded{placed, headings[i].share}});
    }
    return Box{.height = height, .padding = {gap16, 0}, .child = row};
}

}  // namespace

View tableText(const QString& text, bool isAmount) { return TableText{text, isAmount}; }

View TableFrame::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View heading = line(headings, headingHeight, [&](int i) {
        return Text{headings[i].title,
                    {.size = theme.text.small, .weight = 500, .color = theme.mutedText, .maxLines = 1}};
    });
    const auto row = [table = *this, theme](int index) -> View {
        const View cells = line(table.headings, rowHeight, [&](int column) { return table.cell(index, column); });
        const double round = index == table.rowCount - 1 ? theme.cardRadius - 1 : 0;
        const View content = !table.onRowTap ? cells
                                             : Tap{.onTap = [tapped = table.onRowTap, index] { tapped(index); },
                                                   .hoverTint = theme.hoverTint,
                                                   .pressTint = theme.pressTint,
                                                   .radius = {0, 0, round, round},
                                                   .child = cells};
        const View row =
            Column{.across = Across::Stretch, .children = {Box{.height = 1, .fill = theme.hairline}, content}};
        return table.ids.empty() ? row : keyed(table.ids[index], row);
    };
    return Box{
        .padding = 1,
        .fill = theme.card,
        .border = {theme.hairline},
        .radius = theme.cardRadius,
        .child = Column{.across = Across::Stretch,
                        .children = {heading, Rows{.count = rowCount, .usualHeight = rowHeight + 1, .row = row}}}};
}

View SimpleTable::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const auto textRow = [&](const std::vector<QString>& texts, int weight) {
        Row row{.gap = gap8};
        for (size_t i = 0; i < texts.size(); ++i)
            row.children.push_back(Expanded{Text{texts[i],
                                                 {.weight = weight,
                                                  .maxLines = 2,
                                                  .align = i == 0 ? TextAlign::Start : TextAlign::End,
                                                  .equalFigures = i > 0}},
                                            shares[i]});
        return Box{.minHeight = headingHeight,
                   .padding = {gap8, gap4},
                   .border = {theme.hairline, 1, Qt::BottomEdge},
                   .child = row};
    };
    Column lines{.across = Across::Stretch, .children = {textRow(headings, 500)}};
    for (const auto& row : rows) lines.children.push_back(textRow(row, 400));
    if (rows.empty())
        lines.children.push_back(Box{.padding = {gap8, gap24},
                                     .child = Text{emptyText, {.color = theme.mutedText, .align = TextAlign::Center}}});
    return lines;
}
