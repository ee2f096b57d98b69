/*
 * Draws bordered cards and the rows of record lists from plain view structs, each of which builds
 * its views from its own fields and the theme found in the context. A record row is drawn either
 * flat or as a card, depending on the layout its surrounding frame provides; the card form is
 * itself built on the bordered card. Optional parts become empty views, so the layouts are written
 * once for all combinations. Rows are spoken as one joined sentence, and their inner texts are
 * hidden from speech unless the row has a trailing view.
 */
#include "app/kit/cards.h"

#include "app/kit/badges.h"
#include "app/kit/figures.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"

namespace {

// The empty View keeps a missing text from taking a place in its row or column, so callers can
// list it without a condition.
View textOrNothing(const QString& text, const TextStyle& style) { return text.isEmpty() ? View{} : Text{text, style}; }

// Speech can't show a strike, so the word is added to a cancelled amount. Title "Vente", amount
// "500 F", cancelled, with no subtitle or badge, is spoken as "Vente, 500 F, annulé".
QString spokenForm(const RecordListRow& row) {
    return joinKnown({row.title, row.subtitle,
                      row.isCancelled && !row.amount.isEmpty() ? row.amount + ", annulé" : row.amount, row.badge},
                     ", ");
}

// The flat form: title and amount share the first line, subtitle and badge the second, each pair
// on a common baseline. The layout is needed for its corner radius, so that the tap tint follows
// the frame's round corners.
View asLine(const RecordListRow& row, const Theme& theme, const RowLayout& layout) {
    const QColor ink = row.amountColor.isValid() ? row.amountColor : theme.foreground;
    const TextStyle amountStyle{.size = theme.text.base,
                                .weight = 600,
                                .color = row.isCancelled ? theme.mutedText : ink,
                                .maxLines = 1,
                                .equalFigures = true,
                                .isStruck = row.isCancelled};
    // The badge starts from the same style as the subtitle and differs in weight, alignment and,
    // if one is given, colour.
    const TextStyle secondStyle{.size = theme.text.small, .color = theme.mutedText, .maxLines = 2};
    TextStyle badgeStyle = secondStyle;
    badgeStyle.weight = 500;
    badgeStyle.align = TextAlign::End;
    if (row.badgeColor.isValid()) badgeStyle.color = row.badgeColor;

    const View first =
        Row{.gap = gap12,
            .across = Across::Baseline,
            .children = {Expanded{Text{row.title, {.size = theme.text.base, .weight = 500, .maxLines = 2}}},
                         textOrNothing(row.amount, amountStyle)}};
    const View second =
        Row{.gap = gap12,
            .across = Across::Baseline,
            .children = {Expanded{Text{row.subtitle, secondStyle}},
                         row.badge.isEmpty() ? View{} : Box{.maxWidth = 180, .child = Text{row.badge, badgeStyle}}}};
    const bool hasSecond = !row.subtitle.isEmpty() || !row.badge.isEmpty();
    // In a narrow window the texts need the whole width.
    const View below =
        !theme.isTouch || !row.trailing
            ? View{}
            : Box{.padding = {0, gap8, 0, 0}, .child = Row{.along = Along::End, .children = {row.trailing}}};
    // The trailing view stands in one place only: under the texts on a touch theme, otherwise at
    // the end of the line. A filled `below` is what leaves it out of the line.
    const View texts = Column{.children = {first, hasSecond ? second : View{}, below}};
    const View line = Box{.padding = {gap16, 10},
                          .child = Row{.gap = gap12,
                                       .children = {row.leading, Expanded{texts}, below ? View{} : row.trailing,
                                                    row.onTap ? Icon{"chevron-right", 16, theme.mutedText} : View{}}}};
    // A trailing view may hold something of its own to reach, so the child's text is hidden from
    // speech only when there is none. Both returns must keep to this.
    if (!row.onTap) return Spoken{.label = spokenForm(row), .hidesChildText = !row.trailing, .child = line};
    return Tap{.onTap = row.onTap,
               .spokenLabel = spokenForm(row),
               .hidesChildText = !row.trailing,
               .radius = layout.radius,
               .child = line};
}

// The card form. A cancelled amount is struck but keeps its colour here, while the flat line mutes
// it.
View asCard(const RecordListRow& row, const Theme& theme) {
    const TextStyle amountStyle{.size = theme.text.base,
                                .weight = 700,
                                .color = row.amountColor.isValid() ? row.amountColor : theme.foreground,
                                .maxLines = 1,
                                .equalFigures = true,
                                .isStruck = row.isCancelled};
    const View texts = Column{
        .gap = 2,
        .children = {Text{row.title, {.size = theme.text.base, .weight = 500, .maxLines = 2}},
                     textOrNothing(row.subtitle, {.size = theme.text.small, .color = theme.mutedText, .maxLines = 2})}};
    const View first = Row{.gap = gap12,
                           .across = Across::Start,
                           .children = {row.leading, Expanded{texts}, textOrNothing(row.amount, amountStyle),
                                        row.onTap ? Icon{"chevron-right", 18, theme.mutedText} : View{}}};
    // The badge sits in a Row inside the Expanded, so it keeps its own width while the Expanded
    // pushes the trailing view to the end, even when there is no badge.
    const View second = Row{
        .gap = gap8,
        .children = {Expanded{Row{.children = {row.badge.isEmpty() ? View{} : AppBadge{row.badge, row.badgeColor}}}},
                     row.trailing}};
    const View lines = Column{.gap = gap8, .children = {first, !row.badge.isEmpty() || row.trailing ? second : View{}}};
    const BorderedCard card{.padding = gap12,
                            .onTap = row.onTap,
                            .spokenLabel = spokenForm(row),
                            .hidesChildText = !row.trailing,
                            .child = lines};
    // BorderedCard uses its spoken label only when it can be tapped. Without a tap the card has to
    // be wrapped in Spoken, or the joined sentence would be lost.
    if (row.onTap) return card;
    return Spoken{.label = spokenForm(row), .hidesChildText = !row.trailing, .child = card};
}

}  // namespace

// Works from the inside out: heading above the child, then padding, then the tap area, then the
// frame. The padding lies inside the Tap, so the whole card up to its border reacts.
View BorderedCard::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const bool hasHeading = !title.isEmpty() || trailing;
    View content = child;
    if (hasHeading) content = Column{.gap = gap12, .children = {RowContent{title, subtitle, trailing}, child}};
    content = Box{.padding = padding, .child = content};
    // A border in the destructive colour also turns the focus line to that colour, so that focus
    // doesn't hide the refusal behind the accent.
    const bool isRefused = borderColor == theme.destructive;
    if (onTap || onLongPress)
        content = Provide<FocusLine>{{isRefused ? theme.destructive : theme.accent},
                                     Tap{.onTap = onTap,
                                         .onLongPress = onLongPress,
                                         .spokenLabel = spokenLabel,
                                         .hidesChildText = hidesChildText && !spokenLabel.isEmpty(),
                                         .radius = theme.cardRadius,
                                         .child = content}};
    // A fill given by the caller wins over the highlight. A default QBrush has the style NoBrush,
    // which is how "none given" is told.
    const QColor usualFill = isHighlighted ? mixed(theme.accent, theme.card, 0.06) : theme.card;
    return Box{.fill = fill.style() == Qt::NoBrush ? usualFill : fill,
               .border = borderColor.isValid() ? Border{borderColor, 1.5} : Border{theme.hairline},
               .radius = theme.cardRadius,
               .child = content};
}

View RowContent::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View texts =
        Column{.gap = 2,
               .children = {Text{title, {.size = theme.text.large, .weight = 500, .lineHeight = 1.375}},
                            textOrNothing(subtitle, {.size = theme.text.small, .color = theme.mutedText})}};
    return Row{.gap = gap12, .across = Across::Start, .children = {Expanded{texts}, trailing}};
}

// Facts are joined into one text, with `otherwise` in its place if nothing is left. The facts "3
// ventes", "" and "Paris" give "3 ventes - Paris", or two lines where the figures stand in a
// column.
View SubjectCard::build(Context& context) const {
    const Theme& theme = themeOf(context);
    QStringList known = facts;
    for (QString& fact : known) fact.replace(' ', QChar::Nbsp);  // lines end between facts
    const QString text = joinKnown(known, context.find<FigureLayout>().isColumn ? "\n" : " - ");
    const View texts =
        Column{.children = {Text{title, {.size = theme.text.large, .weight = 600, .maxLines = 2}},
                            textOrNothing(text.isEmpty() ? otherwise : text, {.color = theme.mutedText})}};
    return BorderedCard{.padding = {gap16, gap12},
                        .child = Row{.gap = gap12, .children = {leading, Expanded{texts}, trailing}}};
}

View RecordListRow::build(Context& context) const {
    // The caller doesn't choose the form: the nearest frame does, through the RowLayout it
    // provides.
    const RowLayout& layout = context.find<RowLayout>();
    return layout.isGrouped ? asLine(*this, themeOf(context), layout) : asCard(*this, themeOf(context));
}
