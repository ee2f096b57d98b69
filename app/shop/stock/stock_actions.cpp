/*
 * Runs the stock actions as coroutines that begin from a tap on some screen. Most of them first
 * get the depot, then open a form or sheet, and confirm with a toast only if it reports a change.
 * After a wait the screen may be gone, so a missing value or a screen no longer shown ends the
 * action quietly.
 */
#include "app/shop/stock/stock_actions.h"

#include "app/core/openers.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/shop/services/basket_lines.h"
#include "app/shop/stock/intake_form.h"
#include "app/shop/stock/stock_detail_views.h"
#include "app/shop/stock/stock_edit_forms.h"

// Awaits the form and reports success only on true; a form that was closed without saving leaves
// no message.
static Task<void> tellChange(Context from, Task<bool> form) {
    if (co_await std::move(form)) showToast(from, {.title = "Stock mis à jour."});
}

Task<std::optional<StockModel>> depotInUse(Context from) {
    const auto depot = co_await awaitForTap(from, from.providers().load(selectedStockProvider));
    // Two empties are kept apart: an empty outer value means that the wait gave nothing and stays
    // silent, an empty inner one means that the shop has no depot and is told.
    if (depot && !*depot) showToast(from, {.title = "Aucun stock ouvert pour cette boutique.", .isFailure = true});
    // std::optional made from an optional copies it and doesn't nest, so a shop without a depot
    // also comes out as empty here.
    co_return depot&& from.isShown() ? std::optional{*depot} : std::nullopt;
}

Task<void> enterStock(Context from, std::optional<Rayon> kind) {
    const auto depot = co_await depotInUse(from);
    if (!depot) co_return;
    // Asks only when the caller gave no kind. The second test catches a chooser that was closed
    // without a choice.
    if (!kind) kind = co_await openKindChooser(from);
    if (!kind) co_return;
    if (entryOf(*kind).isByDevice)
        co_await tellChange(from, openStockIntakeForm(from, {.stockId = depot->id, .goods = kind}));
    else
        co_await tellChange(from, openArticleEntryForm(from, depot->id, *kind));
}

Task<void> moveStock(Context from, SensMouvement way, std::optional<ProduitModel> product) {
    const auto depot = co_await depotInUse(from);
    if (depot) co_await tellChange(from, openStockIntakeForm(from, {way, depot->id, product}));
}

// known must hold at least one count, the one seen at the start first, since the message quotes
// known.front(). With known {10} and 8 in stock now, typing 8 passes without a question, while
// typing 9 asks.
Task<bool> mayReplaceCount(Context from, std::vector<qint64> known, qint64 now, FormNumber typed) {
    if (std::ranges::find(known, now) != known.end() || typed.number() == now) co_return true;
    const QString count = formatCount(typed.number().value_or(0));
    const Question question{
        .title = "Le stock a changé pendant ce temps",
        .message = QString{"Il y en avait %1 quand vous avez commencé, il y en a %2 maintenant. Si vous avez "
                           "compté avant, corrigez votre nombre."}
                       .arg(formatCount(known.front()), formatCount(now)),
        .confirmLabel = "Enregistrer " + count,
        .isDestructive = true,  // an Enter that was pressed once too often is no answer
        .refusalLabel = "Corriger"};
    const bool isSure = co_await showConfirmDialog(from, question);
    // After a refusal the field is asked for again, unless its screen has closed meanwhile.
    if (!isSure && from.isShown()) askAnew(typed);
    co_return isSure;
}

Task<void> changeThreshold(Context from, ArticleStockModel article) {
    if (co_await openThresholdSheet(from, article)) showToast(from, {.title = "Seuil d’alerte enregistré."});
}

Task<void> sellFromStock(Context from, ProduitModel product, std::vector<AppareilModel> devices) {
    BasketLines lines;
    addPickedDevices(lines, product, devices, usualPrices(from));
    // Without any line there is nothing to sell, and the form stays closed.
    if (!lines.empty()) co_await openSaleForm(from, {.lines = lines});
}

Task<void> openStockReference(Context from, qint64 product) {
    co_await pushLocation(from.providers(), QString{"/stock/%1"}.arg(product));
}

// Doesn't begin with depotInUse(), because a shop without a depot is led to the stock page here
// instead of getting a toast.
Task<void> openStockEntry(Context from) {
    const auto depot = co_await awaitForTap(from, from.providers().load(selectedStockProvider));
    if (!depot || !from.isShown()) co_return;
    if (*depot)
        co_await enterStock(from);
    else
        goOrPush(from, "/stock");  // which tells why there is none
}
