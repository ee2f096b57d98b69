/*
 * Draws the rows of the stock's lists, the bar at the foot of a narrow window and the link to the
 * results by model. Each type holds what it needs and turns it into kit views in build. The
 * session, the chosen depot and the shown kind are watched, so a change of one of them builds the
 * view anew. The views change no stock themselves: a tap goes to the given callback, to a route or
 * to the stock actions.
 */
#include "app/shop/stock/stock_rows.h"

#include "app/kit/photos.h"
#include "app/kit/screen.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/suppliers.h"
#include "app/shop/stock/stock_actions.h"
#include "app/shop/stock/stock_detail_views.h"

namespace {

// The quantity has a sign for an arrival and a departure, but none for an inventory.
QString signedQuantity(const MouvementStockModel& movement) {
    if (movement.type == u"entree") return QString{"+%1"}.arg(movement.quantite);
    if (movement.type == u"sortie") return QString{"-%1"}.arg(movement.quantite);
    // Any other type shows the stock after the movement instead of the difference, so a count that
    // ended at 12 reads "= 12".
    return QString{"= %1"}.arg(movement.quantiteApres);
}

QString counterparty(const MouvementStockModel& movement) {
    const QString name = movement.tiersNom.value_or(QString{});
    if (name.isEmpty()) return {};
    return movement.tiersType == u"client" ? "Pour " + name : "Chez " + afterChez(name);
}

}  // namespace

View StockReferenceCard::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // A quantity below 0 counts as sold out too. Such an article may also be below its threshold,
    // and the badge then says only that it is sold out.
    const bool isSoldOut = article.quantite <= 0, isLow = article.isBelowThreshold();
    const bool seesCost = seesMargins(context.watch(sessionProvider));
    QStringList facts;
    // Quantity times average cost: 4 units at 50000 make 200000. Both this and the badge with the
    // cost are left out for a user who doesn't see margins.
    if (seesCost) facts += "Valeur " + formatMoney(article.quantite * article.coutMoyen);
    if (article.quantiteReservee > 0) facts += formatCount(article.quantiteReservee) + " réservé(s)";
    const View photo =
        article.photos.isEmpty()
            ? View{}
            : NetworkPhoto{.path = article.photos.front(), .width = 40, .height = 40, .radius = theme.controlRadius};
    return RecordListRow{.title = stockArticleLabel(article),
                         .subtitle = facts.join(" · "),
                         .amount = formatCount(article.quantite) + " en stock",
                         .amountColor = isSoldOut ? theme.destructive : QColor{},
                         .badge = isSoldOut  ? "Rupture"
                                  : isLow    ? "Seuil " + formatCount(article.quantiteMinimale)
                                  : seesCost ? "Coût " + formatMoney(article.coutMoyen)
                                             : QString{},
                         .badgeColor = isSoldOut ? theme.destructive
                                       : isLow   ? theme.accents.amber
                                                 : QColor{},
                         .leading = photo,
                         .onTap = onTap};
}

View StockMovementRow::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const auto [label, icon, color] = lookOfMovement(movement.type, context);
    // A type without a colour of its own comes with an invalid QColor, and the muted text colour
    // then serves for the icon, its ground and the amount.
    const QColor ink = color.isValid() ? color : theme.mutedText;
    return RecordListRow{
        .title = label,
        .subtitle = joinKnown({formatDateDayMonthYear(movement.dateMouvement), counterparty(movement), movement.motif}),
        .amount = signedQuantity(movement),
        .amountColor = ink,
        .leading = Box{.width = 36,
                       .height = 36,
                       .fill = faded(ink, 0.12),
                       .radius = theme.controlRadius,
                       .child = Aligned{.child = Icon{icon, 18, ink}}}};
}

View StockBottomBar::build(Context& context) const {
    const auto& depot = context.watch(selectedStockProvider);
    // While the depot is still loading there is no data, and once loaded it may turn out that
    // there is none. The buttons have no action in either case.
    const bool hasDepot = depot.hasData() && *depot;
    const std::optional<Rayon> kind = context.watch(shownStockKindProvider);
    const auto moving = [&](SensMouvement way) {
        return actionIf(hasDepot, [page = page, way] { start(moveStock(page, way)); });
    };
    // Unlike the other two, an entry also gets the kind that is shown, or none while all kinds
    // are.
    const auto enter = actionIf(hasDepot, [page = page, kind] { start(enterStock(page, kind)); });
    return Row{
        .gap = gap8,
        .children = {IconOnlyButton{.icon = "clipboard-check",
                                    .label = "Inventaire",
                                    .look = ButtonLook::Outline,
                                    .onTap = moving(SensMouvement::ajuster)},
                     Expanded{AppButton{.label = "Sortie",
                                        .look = ButtonLook::Outline,
                                        .icon = "package-minus",
                                        .isWide = true,
                                        .onTap = moving(SensMouvement::sortir)}},
                     Expanded{AppButton{.label = "Entrée", .icon = "package-plus", .isWide = true, .onTap = enter}}}};
}

View ModelResultsLink::build(Context& context) const {
    return TileGroup{.tiles = {ActionTile{.icon = "trophy",
                                          .title = "Bilan par modèle",
                                          .subtitle = "Vendus, gagné, perdu, votre meilleur",
                                          .hasChevron = true,
                                          .onTap = wayTo(context, "/bilan-modeles")}}};
}
