#include "tests/service/route.h"
#include "tests/service/wire.h"

namespace server {

namespace {

bool matches(const Shop& shop, const Sale& sale, const QString& search) {
    if (search.isEmpty()) return true;
    const Client* client = find(shop.clients, sale.client);
    if (isFound(search, {sale.number, client ? client->name : QString()})) return true;
    return std::any_of(sale.lines.begin(), sale.lines.end(),
                       [&](const SaleLine& line) { return line.imeis.contains(search); });
}

Answer listSales(Call& call) {
    const Shop& shop = *call.shop;
    const Period period = periodOf(call);
    const QString state = call.query("statut");
    std::vector<const Sale*> found;
    for (auto sale = shop.sales.rbegin(); sale != shop.sales.rend(); ++sale)
        if (period.holds(sale->date) && (state.isEmpty() || (state == "annulee") == sale->isCancelled) &&
            matches(shop, *sale, call.query("q")))
            found.push_back(&*sale);
    return {pageOf(call, found, [&](const Sale* sale) { return saleJson(shop, *sale); }).withMeta()};
}

Answer showSale(Call& call) { return data(saleJson(*call.shop, named(call, call.shop->sales))); }

}  // namespace

const Routes saleRoutes{
    {"GET /ventes", listSales, Access::Member, "ventes"},
    {"GET /ventes/:id", showSale, Access::Member, "ventes clients"},
};

}  // namespace server
