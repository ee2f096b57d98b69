#include "app/kit/summary_tiles.h"

#include "app/core/navigation.h"
#include "app/kit/badges.h"
#include "app/kit/figures.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "engine/views/layout.h"

View SummaryTiles::build(Context& context) const {
    const auto tile = [&context](const QString& label, qint64 amount, const QString& icon, const QString& mark,
                                 const QString& caption, const QString& location) -> View {
        return FigureTile{.label = label,
                          .value = formatMoney(amount),
                          .caption = caption,
                          .trailing = AppBadge{.label = mark, .variant = BadgeVariant::Contour, .icon = icon},
                          .isProminent = true,
                          .onTap = [context, location] { goOrPush(context, location); }};
    };
    const TableauDeBord& now = figures;
    const QString sales = formatCount(now.nombreVentes) + (now.nombreVentes < 2 ? " vente" : " ventes");
    const QString files = formatCount(now.nombreCreances + now.nombreDettes) + " dossiers";
    const QString owed = "On vous doit " + formatMoney(now.creances) + " · vous devez " + formatMoney(now.dettes);
    const QString worth = "Stock " + formatMoney(now.valeurStock) + " + on vous doit − vous devez";
    return Grid{.tileWidth = 220,
                .gap = gap16,
                .rowGap = gap16,
                .children = {tile("Ventes", now.chiffreAffaires, "shopping-bag", sales,
                                  "Bénéfice " + formatMoney(now.benefice), "/ventes"),
                             tile("Argent reçu", now.montantEncaisse, "wallet", "encaissé",
                                  "Espèces, Wave, Orange Money…", "/budget"),
                             tile("Dettes", now.creances, "hand-coins", files, owed, "/dettes"),
                             tile("Valeur totale", now.valeurStock + now.creances - now.dettes, "boxes",
                                  formatCount(now.unitesEnStock) + " en stock", worth, "/budget")}};
}
