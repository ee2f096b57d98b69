/*
 * Shows what the sellers sold, earned and hold in stock over a number of days that the reader
 * chooses. The number lives in sellersDaysProvider: SellersPage reads it for the report, and the
 * chips of PeriodPage write it. A tap on a seller opens the account page, from the table of a wide
 * window as from the rows of a narrow one.
 */
#include "app/admin/console_parts.h"
#include "app/admin/pages.h"
#include "app/admin/services/platform_figures.h"
#include "app/kit/screen.h"
#include "app/kit/tables.h"

namespace {

// Sales and units in stock are captions under the amounts they belong to, which keeps the tiles at
// four, two and two in a narrow window.
View totals(const Context& context, const SellersFigures& all) {
    const QString active = formatCountOf(all.actifs, "actif") + " sur " + formatCount(all.nombre);
    return fourFigures(context, {{.label = "CA",
                                  .value = formatMoney(all.ca),
                                  .caption = formatCountOf(all.ventes, "vente"),
                                  .tone = FigureTone::Accent},
                                 {.label = "Bénéfice", .value = formatMoney(all.marge)},
                                 {.label = "Stocks",
                                  .value = formatMoney(all.valeurStock),
                                  .caption = formatCountOf(all.unitesStock, "appareil")},
                                 {.label = "Vendeurs", .value = formatCount(all.nombre), .caption = active}});
}

// Copies the sellers into a shared vector, so that the table owns its rows and doesn't depend on
// the list behind the reference. Amount columns hand over the bare number and leave its format to
// the table; the sales count is formatted here.
View sellersTable(const Context& page, const std::vector<Seller>& sellers) {
    const auto name = [](const Seller& seller) { return TableName{seller.name(), "vu " + formatSeenTime(seller.vu)}; };
    return DataTableView<Seller>{
        .columns = {{.title = "Vendeur", .cell = name, .share = 3},
                    {.title = "Ventes",
                     .text = [](const Seller& seller) { return formatCount(seller.ventes); },
                     .width = 64,
                     .isAmount = true},
                    {.title = "CA", .amount = std::mem_fn(&Seller::ca), .share = 2},
                    {.title = "Bénéfice", .amount = std::mem_fn(&Seller::marge), .share = 2},
                    {.title = "Stock", .amount = std::mem_fn(&Seller::valeurStock), .share = 2}},
        .rows = std::make_shared<const std::vector<Seller>>(sellers),
        .onRowTap = [page](const Seller& seller) { openAccount(page, seller.id); }};
}

// Gives the facts of a table line in two lines of text. The handler copies the id alone, since the
// seller is a reference.
View sellerRow(const Context& page, const Seller& seller) {
    return RecordListRow{.title = seller.name(),
                         .subtitle = "CA " + formatMoney(seller.ca) + " · " + formatCountOf(seller.ventes, "vente") +
                                     " · bénéfice " + formatMoney(seller.marge) + "\nStock " +
                                     formatMoney(seller.valeurStock) + " · vu " + formatSeenTime(seller.vu),
                         .onTap = [page, id = seller.id] { openAccount(page, id); }};
}

View sellersList(const Context& page, const std::vector<Seller>& sellers) {
    // Asked before the width, so that both layouts show the same notice instead of an empty table
    // or group.
    if (sellers.empty())
        return MessageState{.icon = "store",
                            .title = "Aucun vendeur",
                            .message = "Les comptes qui tiennent une boutique apparaîtront ici."};
    if (isWideLayout(page)) return sellersTable(page, sellers);
    TileGroup rows;
    for (const Seller& seller : sellers) rows.tiles.push_back(sellerRow(page, seller));
    return rows;
}

// Starts at 30 days, which must be one of the choices in SellersPage, or no chip would be selected
// at first. It stands at namespace level because PeriodPage keeps a reference to it.
const Provider<int> sellersDaysProvider{[](Ref&) { return 30; }};

// The number of days is part of what is watched, so the figures of 7 and of 90 days are separate
// loads. While one loads or after it fails, only the body is replaced; the chips belong to
// PeriodPage, and another period can still be chosen.
View report(Context& context, int days) {
    const auto& figures = context.watch(sellersFiguresProvider, days);
    if (!figures.hasData())
        return whileLoading(context, "Les chiffres des vendeurs n’ont pas pu être chargés.", sellersFiguresProvider,
                            days);
    return PageBody{
        Column{.gap = gap16, .children = {totals(context, *figures), sellersList(context, figures->vendeurs)}}};
}

struct SellersPage {
    View build(Context& context) const {
        // The same provider goes to the chips and into the report. With two different ones, the
        // selected chip and the figures could disagree.
        return PeriodPage{.title = "Vendeurs",
                          .days = sellersDaysProvider,
                          .choices = {7, 30, 90, 365},
                          .body = report(context, context.watch(sellersDaysProvider))};
    }
};

}  // namespace

Task<void> openSellers(Context from) { co_await pushPage(from, SellersPage{}); }
