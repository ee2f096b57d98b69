/*
 * Lays out records in columns for the room there is, and draws small tables of texts. A
 * TableFrame, which DataTableView makes from its records, goes through three steps: Measured tells
 * the width, fitted sets widths and leaves out columns, and drawn makes the card with its titles
 * and rows. While rows are announced and none are there, waiting puts bars in their place and
 * sends them down the same path.
 */
#include "app/kit/tables.h"

#include "app/kit/loading_effects.h"
#include "app/kit/theme.h"
#include "engine/views/scroll.h"

namespace {

constexpr double headingHeight = 40, rowHeight = 48;

// An amount needs more distance from what follows than a text, which seldom fills its column.
double gapAfter(const std::vector<TableFrame::Heading>& headings, size_t column) {
    // The last column has no gap, since the padding of the line closes it. fitted adds up these
    // same gaps when it looks for room, so line has to use them too.
    if (column + 1 == headings.size()) return 0;
    return headings[column].isAtEnd ? gap16 + (headings[column + 1].isAtEnd ? 0 : gap4) : gap12;
}

// Cells of one line, each as wide as its column.
View line(const std::vector<TableFrame::Heading>& headings, double height, const std::function<View(int)>& cell) {
    Row row;
    for (int i = 0; i < int(headings.size()); ++i) {
        const View placed = Aligned{.x = headings[i].isAtEnd ? 1.0 : 0.0, .child = cell(i)};
        row.children.push_back(headings[i].width ? View{Box{.width = headings[i].width, .child = placed}}
                                                 : View{Expanded{placed, headings[i].share}});
        row.children.push_back(Box{.width = gapAfter(headings, i)});
    }
    return Box{.height = height, .padding = {gap16, 0}, .child = row};
}

double widthOfAmounts(const Context& context, const TableFrame::Heading& heading) {
    const auto widthOf = [&context](const QString& text) {
        return measureText(text, {.weight = 500, .equalFigures = true}, context.find<TextDefaults>()).width();
    };
    // A table without rows has only zero to measure, so the width of 100 000 francs is the least
    // that is found for a column of amounts.
    return std::max({widthOf(heading.title), widthOf(heading.longestAmount), widthOf(formatMoney(100'000))});
}

// Without titles a table goes on from the one above it.
bool hasTitles(const std::vector<TableFrame::Heading>& headings) {
    return std::ranges::any_of(headings, [](const auto& heading) { return !heading.title.isEmpty(); });
}

// Only the columns that there is room for. What they leave is for names first, then for all but the buttons.
TableFrame fitted(const Context& context, TableFrame table, double width) {
    using Heading = TableFrame::Heading;
    constexpr double shortName = 150, wholeName = 300;
    std::vector<Heading>& headings = table.headings;
    // In a table with titles, a column without one gets none of the spare room. Without titles
    // that can't be told, so all grow.
    const auto grows = [isTitled = hasTitles(headings)](const Heading& heading) {
        return !isTitled || !heading.title.isEmpty();
    };
    // The original number of each column still shown. When column 1 of 0, 1, 2 is left out it
    // holds 0, 2, so the second cell drawn asks for column 2.
    std::vector<int> columns;
    double shares = 0;
    for (Heading& heading : headings) {
        columns.push_back(int(columns.size()));
        if (grows(heading)) shares += heading.share;
        if (heading.isMeasured()) heading.width = widthOfAmounts(context, heading);
    }
    // What is left if columns without a width took the given one. With 500 after padding and gaps,
    // one name and amounts of 200 and 120, a short name leaves 30, so nothing has to go, while a
    // whole name lacks 120, so there is nothing to spare.
    const auto roomBeside = [&](double name) {
        double room = width - 2 * gap16;
        for (size_t i = 0; i < headings.size(); ++i) room -= headings[i].width.value_or(name) + gapAfter(headings, i);
        return room;
    };
    if (roomBeside(shortName) < 0)
        for (Heading& heading : headings)
            if (heading.leastWidth > 0) heading.width = heading.leastWidth;
    while (roomBeside(shortName) < 0) {
        // Zero counts as the largest number, so a column that has to stay is found only when no
        // other is left. That ends the loop even if the room is still too small. Among equals the
        // leftmost goes first.
        const auto next = std::ranges::min_element(headings, {}, [](const Heading& heading) {
            return heading.givesWay > 0 ? heading.givesWay : std::numeric_limits<int>::max();
        });
        if (next->givesWay == 0) break;
        // The position comes from next, which the erase below makes invalid, so this list has to
        // be shortened first.
        columns.erase(columns.begin() + (next - headings.begin()));
        headings.erase(next);
    }
    const double spare = std::max(0.0, roomBeside(wholeName));
    // Columns without a width count in the sum of shares too, and fill their part by themselves.
    // With 100 to spare, a name of share 2 and two amounts of share 1, each amount grows by 25 and
    // the name takes the other 50.
    for (Heading& heading : headings)
        if (heading.width && grows(heading)) *heading.width += spare * heading.share / shares;
    table.cell = [cell = table.cell, columns](int row, int column) { return cell(row, columns[column]); };
    return table;
}

// Bars of different lengths where the texts will be.
TableFrame waiting(const TableFrame& table, int expected) {
    const auto bar = [headings = table.headings](int row, int column) -> View {
        const TableFrame::Heading& heading = headings[column];
        if (heading.title.isEmpty()) return {};
        const PulsingPlaceholder text{.height = 12, .radius = 4};
        if (heading.isAtEnd) return Box{.width = 56, .child = text};
        // Down the first column the shares are 0.5, 0.8, 0.7, 0.6, and then begin again.
        const double share = 0.5 + 0.1 * ((3 * row + column) % 4);
        return Row{.children = {Expanded{text, share}, Expanded{Box{}, 1 - share}}};
    };
    return {.headings = table.headings, .rowCount = expected, .cell = bar};
}

View drawn(const TableFrame& table, const Theme& theme) {
    const bool isTitled = hasTitles(table.headings);
    const View heading = !isTitled ? View{} : line(table.headings, headingHeight, [&](int i) {
        return Text{table.headings[i].title,
                    {.size = theme.text.small, .weight = 500, .color = theme.mutedText, .maxLines = 1}};
    });
    // The table and theme are copied, as this function is kept in the returned view and has to
    // work after drawn has ended.
    const auto row = [table, theme, isTitled](int index) -> View {
        // Screen readers say a row at once. Its first cell needs no heading.
        const View cells = line(table.headings, rowHeight, [&](int column) -> View {
            const View cell = table.cell(index, column);
            const bool isNamed = table.onRowTap && column > 0 && !table.headings[column].title.isEmpty();
            return isNamed ? Spoken{.label = table.headings[column].title, .child = cell} : cell;
        });
        // Within a border of 1 the corner radius is 1 smaller. Only a row that touches the card's
        // edge is rounded: the last one below, and the first one above when no titles stand over
        // it.
        const double round = index == table.rowCount - 1 ? theme.cardRadius - 1 : 0;
        const double above = index == 0 && !isTitled ? theme.cardRadius - 1 : 0;
        const View content = !table.onRowTap ? cells
                                             : Tap{.onTap = [tapped = table.onRowTap, index] { tapped(index); },
                                                   .radius = {above, above, round, round},
                                                   .child = cells};
        const View row = Column{.children = {above > 0 ? View{} : Box{.height = 1, .fill = theme.hairline}, content}};
        return table.ids.empty() ? row : keyed(table.ids[index], row);
    };
    return Box{
        .padding = 1,
        .fill = theme.card,
        .border = {theme.hairline},
        .radius = theme.cardRadius,
        .child = Column{
            .children = {heading, LazyColumn{.count = table.rowCount, .usualHeight = rowHeight + 1, .row = row}}}};
}

}  // namespace

View tableText(const QString& text, TextStyle look, bool isAmount, const QString& longest) {
    look.maxLines = isAmount ? 1 : 2;
    look.lineHeight = 1.3;
    look.equalFigures = look.shrinks = isAmount;
    look.shrinksWith = longest;
    return Text{text, look};
}

QString longestAmount(double least, double most) {
    // The texts are compared by number of characters, which serves because figures in a table have
    // equal width. For −50 000 and 9 000 the negative one is chosen.
    const QString negative = formatMoney(least), positive = formatMoney(most);
    return negative.size() > positive.size() ? negative : positive;
}

View TableFrame::build(Context& context) const {
    // The bars are a TableFrame that has rows, so it comes back here and takes the way below. Rows
    // already there are shown even while RowsToCome is set.
    if (const int expected = context.find<RowsToCome>().count; expected > 0 && rowCount == 0)
        return Spoken{.label = "Chargement", .child = Provide<RowsToCome>{{}, waiting(*this, expected)}};
    return Measured{[table = *this](Context& context, QSizeF room) {
        return drawn(fitted(context, table, room.width()), themeOf(context));
    }};
}

View TableName::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const TextStyle second{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1, .lineHeight = 1.3};
    return Column{.children = {Text{name, {.weight = 500, .maxLines = 1, .lineHeight = 1.3}},
                               note.isEmpty() ? View{} : Text{note, second}}};
}

View SimpleTable::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const auto textRow = [&](const std::vector<QString>& texts, int weight, const QString& note) {
        Row row{.gap = gap8};
        for (size_t i = 0; i < texts.size(); ++i) {
            const View text = Text{texts[i],
                                   {.weight = weight,
                                    .maxLines = 2,
                                    .align = i == 0 ? TextAlign::Start : TextAlign::End,
                                    .equalFigures = i > 0}};
            const View below = Text{note, {.size = theme.text.small, .color = theme.mutedText, .maxLines = 1}};
            // Headings and rows use the same shares, which keeps them in line. No row may have
            // more texts than there are shares.
            row.children.push_back(
                Expanded{i > 0 || note.isEmpty() ? text : View{Column{.children = {text, below}}}, shares[i]});
        }
        return Box{.minHeight = headingHeight,
                   .padding = {gap8, gap4},
                   .border = {theme.hairline, 1, Qt::BottomEdge},
                   .child = row};
    };
    Column lines{.children = {textRow(headings, 500, {})}};
    for (size_t i = 0; i < rows.size(); ++i)
        lines.children.push_back(textRow(rows[i], 400, i < notes.size() ? notes[i] : QString{}));
    if (rows.empty())
        lines.children.push_back(Box{.padding = {gap8, gap24},
                                     .child = Text{emptyText, {.color = theme.mutedText, .align = TextAlign::Center}}});
    return lines;
}
