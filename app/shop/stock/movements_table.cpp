/*
 * Draws one page of a depot's stock movements as a table, with a pager below it when there is more
 * than one page. The build method watches both the movements and the page number, and leaves early
 * with a skeleton, a failure or an empty message when there is no row to show. Turning a page only
 * sets the page provider; no record is fetched by this code itself.
 */
#include "app/shop/stock/movements_table.h"

#include "app/kit/loading_effects.h"
#include "app/kit/paging_footer.h"
#include "app/kit/screen.h"
#include "app/kit/tables.h"
#include "app/shop/services/stock.h"
#include "app/shop/stock/stock_detail_views.h"

namespace {

QString momentOf(const MouvementStockModel& movement) {
    return movement.dateMouvement ? movement.dateMouvement->toLocal().qt().toString("dd/MM/yyyy HH:mm") : "—";
}

// A missing price counts as 0, and whatever is below 1 becomes a dash. So the dereference is
// reached only when there is a value: no price gives "—", while 250 is formatted as money.
QString priceOf(const MouvementStockModel& movement) {
    return movement.prixUnitaire.value_or(0) < 1 ? "—" : formatMoney(*movement.prixUnitaire);
}

struct TypeCell {
    QString type;
    View build(Context& context) const {
        const MovementLook look = lookOfMovement(type, context);
        return AppBadge{look.label, look.color};
    }
};

View table(const Context& context, const SharedRecords<MouvementStockModel>& movements) {
    using Movement = const MouvementStockModel&;
    // The style sits in the lambda by value, and the cells below copy the lambda in turn. A cell
    // drawn after this function has returned therefore refers to none of its locals.
    const auto muted = [style = TextStyle{.color = themeOf(context).mutedText, .maxLines = 1, .equalFigures = true}](
                           const QString& text) {
        return Text{text, style};
    };
    const DataTableView<MouvementStockModel> table{
        .columns = {{.title = "Date", .text = momentOf, .width = 120},
                    {.title = "Type", .cell = [](Movement movement) { return TypeCell{movement.type}; }, .width = 88},
                    {.title = "Modèle",
                     .text = [](Movement movement) { return movement.produit ? movement.produit->nom : "—"; },
                     .share = 3},
                    {.title = "Quantité",
                     .text = [](Movement movement) { return formatCount(movement.quantite); },
                     .width = 64,
                     .isAmount = true},
                    {.title = "Avant / après",
                     .cell =
                         [muted](Movement movement) {
                             return muted(formatCount(movement.quantiteAvant) + " → " +
                                          formatCount(movement.quantiteApres));
                         },
                     .width = 96,
                     .isAmount = true},
                    {.title = "Prix unitaire", .text = priceOf, .width = 104, .isAmount = true, .givesWay = 2},
                    {.title = "Motif",
                     .cell = [muted](Movement movement) { return muted(movement.motif.value_or("—")); },
                     .share = 2,
                     .givesWay = 1}},
        .rows = movements};
    // The price column is taken out by its title, so this text must stay equal to the title given
    // above. The session is watched, so a change of user brings the column back or removes it.
    return seesMargins(context.watch(sessionProvider)) ? table : table.without({"Prix unitaire"});
}

}  // namespace

View StockMovementsTable::build(Context& context) const {
    const auto& movements = context.watch(stockMovementsProvider);
    const qint64 page = context.watch(stockMovementsPageProvider);
    // The load state is asked only when there is no data. Everything below this block may
    // therefore dereference the movements.
    if (!movements.hasData()) {
        const LoadState state = loadStateOf(movements, "Les mouvements n’ont pas pu être chargés.");
        if (state.isLoading) return ListSkeleton{6};
        return loadFailure(state.error, loadingAgain(context, stockMovementsProvider));
    }
    if (movements->isEmpty())
        return MessageState{.message = "Aucun mouvement enregistré sur ce dépôt.",
                            .frame = MessageState::Frame::Outlined};
    // Gives the action for a page, provided the page exists. On page 1 of 3, page 0 is out of
    // range and page 2 is within it. The inner lambda copies the context and the page, since it
    // runs long after this build is over.
    const auto turnTo = [&](qint64 other) {
        const bool isThere = other >= 1 && other <= movements->dernierePage;
        return actionIf(isThere, [context, other] { context.providers().set(stockMovementsPageProvider, other); });
    };
    const View pager = movements->dernierePage < 2 ? View{}
                                                   : PagerBar{.page = int(page),
                                                              .pageCount = int(movements->dernierePage),
                                                              .onPrevious = turnTo(page - 1),
                                                              .onNext = turnTo(page + 1)};
    return Column{.gap = gap12, .children = {table(context, {movements.data, &movements->elements}), pager}};
}
