/*
 * Lists the lines of a batch, one row for each with its name, quantity and price. Without lines,
 * build() falls back on the trimmed text of the listing in a muted colour, or on an empty View if
 * that is blank too.
 */
#include "app/network/listings/lot_lines.h"

#include "app/kit/device_condition.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "engine/views/layout.h"
#include "engine/views/text.h"

namespace {

// The row is spoken as one phrase because a struck text cannot be heard: an unavailable line ends
// in "épuisé". Three pieces add "×3" to the visible text, and a single piece adds no count.
View lineRow(const LigneArrivageModel& line, const Theme& theme) {
    QStringList facts{line.designation, storageText(line.stockage), line.couleur.value_or(QString{})};
    // Drops unknown parts before joining, or the text would hold separators with nothing between
    // them.
    facts.removeAll({});
    const QString text = facts.join(" · ");
    const bool areSeveral = line.quantite > 1;
    const QString price = line.prix ? formatMoney(double(*line.prix)) : QString{};
    const TextStyle style{.color = line.disponible ? theme.foreground : theme.mutedText,
                          .maxLines = 1,
                          .equalFigures = true,
                          .isStruck = !line.disponible};
    QStringList spoken{text, areSeveral ? piecesText(line.quantite) : QString{}, price,
                       line.disponible ? "" : "épuisé"};
    spoken.removeAll({});
    return Spoken{
        .label = spoken.join(", "),
        .hidesChildText = true,
        .child = Row{
            .gap = gap12,
            .children = {Expanded{Text{areSeveral ? text + "  ×" + formatCount(double(line.quantite)) : text, style}},
                         price.isEmpty() ? View{} : Text{price, style}}}};
}

}  // namespace

View LotLines::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QString text = listing.contenu.value_or(QString{}).trimmed();
    if (listing.lignes.empty()) return text.isEmpty() ? View{} : Text{text, {.color = theme.mutedText}};
    Column lines{.gap = gap8, .across = Across::Stretch};
    for (const LigneArrivageModel& line : listing.lignes) lines.children.push_back(lineRow(line, theme));
    return lines;
}
