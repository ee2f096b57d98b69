/*
 * Opens the forms for stock that comes in, goes out or is counted. Four samples go through open(),
 * which adds the selected stock and the product to the start they pass; they differ in kind,
 * number and model. The other two open forms of their own directly.
 */
#include "app/openers/stock.h"
#include "app/shop/services/catalogue.h"
#include "app/shop/services/stock.h"
#include "app/shop/stock/intake_form.h"
#include "tests/samples/opened_sheet.h"

// The forms by which goods come into stock and leave it, each above an empty page.

namespace {

// Takes start and model by value because its callers return the task without waiting on it: their
// temporaries are gone when it resumes after a load. A model that the catalogue lacks leaves
// start.product untouched.
Task<void> open(Context from, IntakeStart start, QString model) {
    start.stockId = (*co_await from.providers().load(selectedStockProvider)).id;
    const auto catalogue = co_await from.providers().load(catalogueProvider, QString{});
    const auto product = std::ranges::find(catalogue, model, &ProduitModel::nom);
    if (product != catalogue.end()) start.product = *product;
    co_await openStockIntakeForm(from, start);
}

Task<void> entry(Context from) { return open(from, {}, {}); }
Task<void> entryOfPhones(Context from) { return open(from, {.number = "359900070000003"}, "Kalyo K15"); }
Task<void> exitOfGoods(Context from) { return open(from, {.kind = SensMouvement::sortir}, "Kalyo K15"); }
Task<void> count(Context from) { return open(from, {.kind = SensMouvement::ajuster}, "Câble USB-C 1 m"); }
Task<void> article(Context from) {
    const auto stock = co_await from.providers().load(selectedStockProvider);
    co_await openArticleEntryForm(from, stock->id, Rayon::accessoire);
}
Task<void> quick(Context from) { co_await openNewStockForm(from); }

const Sample samples[]{{"stock-entry", opened<entry>},      {"stock-entry-phones", opened<entryOfPhones>},
                       {"stock-exit", opened<exitOfGoods>}, {"stock-count", opened<count>},
                       {"stock-article", opened<article>},  {"stock-quick", opened<quick>}};

}  // namespace
