/*
 * Draws the lines of one listing as a column of rows, or its free text when it has no lines.
 * `mostShown` switches between two forms: above zero the type is small, the gaps are narrow and
 * the rows past the limit are merely counted; otherwise all rows are drawn at the normal size.
 * `build` settles the size and the number of rows, and `lineRow` draws one line without knowing of
 * the limit.
 */
#include "app/network/parts/lot_lines.h"

#include "app/kit/device_condition.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "engine/views/layout.h"
#include "engine/views/text.h"

namespace {

View lineRow(const LigneArrivageModel& line, double size, const Theme& theme) {
    const QString text = joinKnown({line.designation, storageText(line.stockage), line.couleur});
    const bool areSeveral = line.quantite > 1;
    const QString price = line.prix ? formatMoney(double(*line.prix)) : QString{};
    const TextStyle style{.size = size,
                          .color = line.disponible ? theme.foreground : theme.mutedText,
                          .maxLines = 1,
                          .equalFigures = true,
                          .isStruck = !line.disponible};
    // The label is spoken in place of the visible texts, as a struck line or a "×" tells a
    // listener little. So a line that is not available ends with "épuisé" in words.
    return Spoken{
        .label = joinKnown({text, areSeveral ? formatCountOf(line.quantite, "pièce") : QString{}, price,
                            line.disponible ? "" : "épuisé"},
                           ", "),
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
    const double size = mostShown > 0 ? theme.text.extraSmall : theme.text.base;
    if (listing.lignes.empty())
        return text.isEmpty() ? View{} : Text{text, {.size = size, .color = theme.mutedText, .maxLines = mostShown}};
    const int count = int(listing.lignes.size()), shown = mostShown > 0 ? std::min(mostShown, count) : count;
    Column lines{.gap = mostShown > 0 ? gap4 : gap8, .across = Across::Stretch};
    for (int i = 0; i < shown; ++i) lines.children.push_back(lineRow(listing.lignes[i], size, theme));
    // With 5 lines and `mostShown` 3, 3 rows are drawn and 2 are counted in the plural; with 4
    // lines the 1 left takes the singular.
    if (const int others = count - shown; others > 0) {
        const QString text = QString{others > 1 ? "+ %1 autres modèles" : "+ %1 autre modèle"}.arg(others);
        lines.children.push_back(Text{text, {.size = size, .color = readableOn(theme.card, theme.accent)}});
    }
    return lines;
}
