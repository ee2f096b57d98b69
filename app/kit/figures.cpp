/*
 * Shows figures as tiles in a row, as a strip with dividers, or as a card of lines. RecordFigures
 * chooses between the strip and the card by theme and surrounding layout; the tiles stand apart. A
 * value of exactly "—" means not known yet: it takes the neutral ink whatever its tone, and while
 * no value is known a blank of the same text size stands in for the note below.
 */
#include "app/kit/figures.h"

#include "app/kit/cards.h"
#include "app/kit/currency.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"

namespace {

// Neutre leaves the switch and gets the plain foreground. Without a default case, a compiler that
// checks enums can point out a new tone.
QColor toneColor(FigureTone tone, const Theme& theme) {
    switch (tone) {
        case FigureTone::Accent: return theme.accent;
        case FigureTone::Positif: return theme.accents.emerald;
        case FigureTone::Alerte: return theme.accents.amber;
        case FigureTone::Negatif: return theme.destructive;
        case FigureTone::Neutre: break;
    }
    return theme.foreground;
}

// A figure that isn't known yet is neither good nor bad.
QColor inkOf(const QString& value, FigureTone tone, const Theme& theme) {
    return toneColor(value == "—" ? FigureTone::Neutre : tone, theme);
}

// An empty text gives an empty view, which callers can test, so that a missing note gets no line.
View noteView(const QString& text, double size, const Theme& theme) {
    if (text.isEmpty()) return {};
    return Text{text, {.size = size, .color = theme.mutedText}};
}

// The note appears with the figures; its room is kept.
template <class Figure>
View noteBelow(const std::vector<Figure>& figures, const QString& note, const Theme& theme) {
    // One known value is enough for the note. With "—" throughout, or no figures at all, a
    // non-breaking blank holds its line; an empty note holds none.
    const bool isKnown = std::ranges::any_of(figures, [](const Figure& each) { return each.value != u"—"; });
    return noteView(isKnown || note.isEmpty() ? note : QString{QChar::Nbsp}, theme.text.small, theme);
}

// The card colour, with a breath of the accent towards the foot.
QBrush prominentFill(const Theme& theme) {
    QLinearGradient gradient{0, 0, 0, 1};
    // In this mode the coordinates run from 0 to 1 across whatever is painted, so the gradient
    // needs no size.
    gradient.setCoordinateMode(QGradient::ObjectMode);
    gradient.setColorAt(0, theme.card);
    gradient.setColorAt(1, mixed(theme.accent, theme.card, 0.05));
    return gradient;
}

}  // namespace

// A missing count still gives a non-breaking blank, so that its line keeps its height; a count of
// 0 isn't missing and is written.
QString countOrBlank(std::optional<double> count, const char* what) {
    return count ? formatCount(count) + " " + what : QString{QChar::Nbsp};
}

View FigureTile::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const double smallSize = isProminent ? theme.text.small : theme.text.extraSmall;
    const View heading =
        Row{.gap = 6,
            .children = {
                icon.isEmpty() ? View{} : Icon{icon, 14, theme.mutedText},
                Expanded{Text{label, {.size = smallSize, .color = theme.mutedText, .maxLines = isProminent ? 2 : 1}}},
                trailing}};
    const View figure = Text{value,
                             {.size = isProminent ? theme.text.huge : theme.text.extraLarge,
                              .weight = isProminent ? 600 : 700,
                              .color = inkOf(value, tone, theme),
                              .lineHeight = 1.3,
                              .shrinks = true}};
    const View note = noteView(caption, smallSize, theme);
    // The extra room above belongs to the caption: without one there is no box, and no gap.
    const View below = isProminent && note ? View{Box{.padding = {0, gap12, 0, 0}, .child = note}} : note;
    // In line with the rows below, where there is room.
    const Insets usualPadding{theme.isTouch ? gap12 : gap16, gap12};
    return BorderedCard{.padding = isProminent ? Insets{gap16} : usualPadding,
                        .fill = isProminent ? prominentFill(theme) : QBrush{},
                        .onTap = onTap,
                        .spokenLabel = onTap ? label + " : " + value + " " + caption : QString{},
                        .child = Column{.gap = 2, .children = {heading, figure, below}}};
}

View FigureTilesRow::build(Context& context) const {
    Row row{.gap = isWideLayout(context) ? gap16 : gap12, .across = Across::Stretch};
    for (const FigureTile& tile : tiles) row.children.push_back(Expanded{tile, tile.share});
    return Column{.gap = gap4, .children = {row, noteBelow(tiles, note, themeOf(context))}};
}

View FigureStrip::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // The longest value by number of characters. Each figure gets it as `shrinksWith`, so that
    // they shrink by the same measure and stay one size: beside 12 345 €, a 7 shrinks as well. The
    // empty case is split off because max needs at least one element.
    const QString longest =
        figures.empty() ? QString{} : std::ranges::max(figures, {}, [](auto& each) { return each.value.size(); }).value;
    Row row{.across = Across::Stretch};
    for (const StripFigure& figure : figures) {
        if (!row.children.empty()) row.children.push_back(Box{.width = 1, .fill = theme.hairline});
        const TextStyle secondary{.size = theme.text.small, .color = theme.mutedText, .maxLines = 2};
        const TextStyle value{.size = theme.text.extraLarge,
                              .weight = 600,
                              .color = inkOf(figure.value, figure.tone, theme),
                              .lineHeight = 1.4,
                              .shrinks = true,
                              .shrinksWith = longest};
        row.children.push_back(Expanded{
            Box{.padding = {gap16, gap12},
                .child = Column{.children = {Text{figure.label, secondary}, Text{figure.value, value},
                                             figure.caption.isEmpty() ? View{} : Text{figure.caption, secondary}}}}});
    }
    const View band =
        Box{.padding = 1, .fill = theme.card, .border = {theme.hairline}, .radius = theme.controlRadius, .child = row};
    return Column{.gap = gap4, .children = {band, noteBelow(figures, note, theme)}};
}

View RecordFigures::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // A touch theme gets the card in any case, another one only where the surrounding FigureLayout
    // asks for a column.
    if (!theme.isTouch && !context.find<FigureLayout>().isColumn) return FigureStrip{figures, note};
    const TextStyle quiet{.size = theme.text.small, .color = theme.mutedText};
    Column lines{.gap = gap8};
    for (const StripFigure& figure : figures) {
        const bool isMain = lines.children.empty();
        // Amounts below the main figure get digits of equal width, so that they line up under one
        // another; the main figure and values without the currency sign don't.
        const TextStyle value{.size = isMain ? theme.text.extraLarge : theme.text.base,
                              .weight = 600,
                              .color = inkOf(figure.value, figure.tone, theme),
                              .equalFigures = !isMain && figure.value.endsWith(currencySign)};
        lines.children.push_back(
            Column{.children = {Row{.gap = gap12,
                                    .across = Across::Baseline,
                                    .children = {Expanded{Text{figure.label, quiet}}, Text{figure.value, value}}},
                                noteView(figure.caption, theme.text.extraSmall, theme)}});
        // The rule parts the main figure from the rest, so a lone one has none.
        if (isMain && figures.size() > 1) lines.children.push_back(Box{.height = 1, .fill = theme.hairline});
    }
    lines.children.push_back(noteBelow(figures, note, theme));
    return BorderedCard{.child = lines};
}
