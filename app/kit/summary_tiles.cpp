/*
 * Shows four key figures as tiles that lead to their pages, and arranges them by the width at
 * hand. SummaryTiles formats the amounts and passes the tiles to summaryGrid, which relies on
 * their order: the first two belong to the period, the last two to the present moment.
 */
#include "app/kit/summary_tiles.h"

#include "app/core/navigation.h"
#include "app/kit/badges.h"
#include "app/kit/figures.h"
#include "app/kit/page_layout.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"

View SummaryTiles::build(Context& context) const {
    const auto tile = [&](const QString& label, qint64 amount, const QString& icon, const QString& mark,
                          const QString& caption, const QString& location) -> View {
        return FigureTile{.label = label,
                          .value = formatMoney(amount),
                          .caption = caption,
                          .trailing = AppBadge{.label = mark, .variant = BadgeVariant::Contour, .icon = icon},
                          .isProminent = true,
                          .onTap = wayTo(context, location)};
    };
    const TableauDeBord& now = figures;
    const QString sales = formatCountOf(now.nombreVentes, "vente");
    const QString files = formatCountOf(now.nombreCreances, "créance");
    const QString owed = "On vous doit " + formatMoney(now.creances) + " · vous devez " + formatMoney(now.dettes);
    const QString worth = "Stock " + formatMoney(now.valeurStock) + " + on vous doit − vous devez";
    return summaryGrid(
        period,
        {tile("Ventes", now.chiffreAffaires, "shopping-bag", sales, "Bénéfice " + formatMoney(now.benefice), "/ventes"),
         tile("Argent reçu", now.montantEncaisse, "wallet", "encaissé", "Espèces, Wave, Orange Money…", "/budget"),
         tile("Dettes", now.creances, "hand-coins", files, owed, "/dettes"),
         tile("Valeur totale", now.valeurStock + now.creances - now.dettes, "boxes",
              formatCount(now.unitesEnStock) + " en stock", worth, "/budget")});
}

// Needs at least four tiles, as the narrower layouts index them up to 3 without a check.
View summaryGrid(const QString& period, const std::vector<View>& tiles) {
    // Captures copies, since the function runs when the room is known, after the references passed
    // in may have ended.
    return Measured{[=](Context&, QSizeF room) -> View {
        const char* present = "En ce moment";
        if (room.width() >= 880) {
            // Each caption spans two columns because both rows use the same gap: at a width of 880
            // a column is (880 − 48) / 4 = 208, and a caption (880 − 16) / 2 = 432 = 2 × 208 + 16.
            const Row captions{.gap = gap16,
                               .children = {Expanded{SectionCaption{period}}, Expanded{SectionCaption{present}}}};
            return Column{.gap = gap8, .children = {captions, Grid{.columns = 4, .gap = gap16, .children = tiles}}};
        }
        const auto pair = [&](const QString& caption, size_t first) -> View {
            // Below 880 each pair gets its own caption: side by side from 560 on, one above the
            // other when narrower.
            const Grid grid{.columns = room.width() < 560 ? 1 : 2,
                            .gap = gap16,
                            .rowGap = gap16,
                            .children = {tiles[first], tiles[first + 1]}};
            return Column{.gap = gap8, .children = {SectionCaption{caption}, grid}};
        };
        return Column{.gap = gap16, .children = {pair(period, 0), pair(present, 2)}};
    }};
}
