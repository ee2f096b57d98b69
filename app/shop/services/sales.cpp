#include "app/shop/services/sales.h"

#include <set>

#include "app/core/lost_writes.h"
#include "app/kit/text_format.h"

namespace {

ApiClient client(const Providers& providers) { return providers.read(apiClientProvider); }

QString pathOf(qint64 id) { return QString{"/ventes/%1"}.arg(id); }

VenteModel saleIn(const Json& answer) { return readRecord<VenteModel>(jsonAt(answer, "data")); }

PageModel<VenteModel> pageIn(Json answer) { return parsePaginatedPage<VenteModel>(pageEnvelope(std::move(answer))); }

std::optional<QDate> firstDayOf(PeriodeVentes period) {
    const QDate today = now().date();
    switch (period) {
        case PeriodeVentes::tout: break;
        case PeriodeVentes::aujourdhui: return today;
        case PeriodeVentes::semaine: return today.addDays(1 - today.dayOfWeek());
        case PeriodeVentes::mois: return today.addDays(1 - today.day());
    }
    return {};
}

Task<PageModel<VenteModel>> fetchSalesPage(Providers providers, SalesFilters filters, qint64 page) {
    Json query = {{"page", page}};
    if (const auto day = firstDayOf(filters.period)) query["du"] = isoDate(*day);
    if (const QString search = filters.search.trimmed(); !search.isEmpty()) query["q"] = search;
    co_return pageIn(co_await client(providers).getJson("/ventes", query));
}

}  // namespace

const PagedList<PageModel<VenteModel>, SalesFilters> salesListProvider = pagedList<fetchSalesPage>();

const Provider<SalesFilters> salesFiltersProvider{nothingChosen<SalesFilters>};

SalesPageTotals totalsOf(const std::vector<VenteModel>& sales) {
    SalesPageTotals totals;
    for (const VenteModel& sale : sales) {
        if (sale.isCancelled()) continue;
        ++totals.count;
        totals.sold += sale.totalVente;
        totals.toCollect += sale.resteAPayer;
        totals.margin += sale.marge;
    }
    return totals;
}

const Loader<VenteModel, qint64> saleDetailProvider{[](Ref ref, qint64 id) -> Task<VenteModel> {
    const ApiClient client = watchShopData(ref);
    co_return saleIn(co_await client.getJson(pathOf(id)));
}};

// --- Recording

namespace {

Task<VenteModel> postSale(Providers providers, QString path, Json body) {
    co_return saleIn(co_await client(providers).post(path, std::move(body)));
}

Task<std::vector<VenteModel>> latestSales(Providers providers) {
    co_return pageIn(co_await client(providers).getFresh("/ventes", {{"page", 1}})).elements;
}

// The goods of a sale, whatever their order.
struct Goods {
    std::map<qint64, qint64> units;  // by product
    std::multiset<std::tuple<qint64, qint64, bool, std::optional<qint64>, QStringList>> lines;

    void add(qint64 product, const auto& line, bool isOffStock, std::optional<qint64> price) {
        QStringList numbers = line.imeis;
        numbers.sort();
        units[product] += line.quantite;
        lines.insert({product, line.quantite, isOffStock, price, numbers});
    }
    bool areTold() const { return !units.empty() && !units.contains(0); }
};

Likeness likeness(const SaleRequest& sent, const VenteModel& found) {
    Goods sentGoods, foundGoods;
    for (const SaleRequestLine& line : sent.lignes)
        sentGoods.add(line.produitId, line, line.horsStock.value_or(false), line.prixVenteUnitaire);
    for (const ArticleVente& line : found.articles)
        foundGoods.add(line.produit ? line.produit->id : 0, line, line.horsStock,
                       sent.complementEchange ? std::nullopt : std::optional{line.prixVenteUnitaire});
    const auto buyer = found.client ? std::optional{found.client->id} : std::nullopt;
    const bool isPaidAlike = sent.clientId == buyer && sent.montantPaye == found.montantPaye;
    const bool isAlike = foundGoods.areTold() ? sentGoods.units == foundGoods.units : isPaidAlike;
    if (found.isCancelled() || !isAlike) return Likeness::None;
    const bool isSame = isPaidAlike && sentGoods.lines == foundGoods.lines && sent.remise.value_or(0) == found.remise &&
                        sent.tauxTva.value_or(0) == found.tauxTva.value_or(0);
    return isSame ? Likeness::Full : Likeness::Some;
}

QString described(const VenteModel& sale) {
    return sale.numero + " · " + (sale.client ? sale.client->nom : "Client de passage") + " · " +
           formatMoney(sale.totalVente);
}

RecordWrite<VenteModel> newSale(Providers providers, SaleRequest request) {
    return {.place = "/ventes",
            .send = [=] { return postSale(providers, "/ventes", bodyOf(request)); },
            .latest = [=] { return latestSales(providers); },
            .likeness = [=](const VenteModel& found) { return likeness(request, found); },
            .text = described};
}

// The sale as it is now; nothing when it is there no more.
Task<std::optional<VenteModel>> standingSale(Providers providers, qint64 id) {
    constexpr int notFound = 404;
    try {
        const VenteModel sale = saleIn(co_await client(providers).getFresh(pathOf(id)));
        if (!sale.isCancelled()) co_return std::optional{sale};
    } catch (const ApiException& failure) {
        if (failure.statusCode != notFound) throw;
    }
    co_return std::optional<VenteModel>{};
}

Task<PageModel<VenteModel>> salesSince(Providers providers, std::optional<DateTime> date, qint64 page) {
    const Json day = date ? Json(isoDate(date->toLocal().date())) : Json();
    co_return pageIn(co_await client(providers).getFresh("/ventes", {{"page", page}, {"du", day}}));
}

// What took the place of a sale: nothing while that one stands. It bears the old date, so it may be far down the list.
Task<std::vector<VenteModel>> successorOf(Providers providers, VenteModel corrected, SaleRequest request) {
    if (co_await standingSale(providers, corrected.id)) co_return std::vector<VenteModel>{};
    const PageSource<VenteModel> pages = [=](qint64 page) { return salesSince(providers, corrected.saleDate(), page); };
    const std::optional<VenteModel> successor = co_await findInPages<VenteModel>(pages, [=](const VenteModel& found) {
        return found.id > corrected.id && likeness(request, found) == Likeness::Full;
    });
    if (!successor) throw ApiException{"Cette vente a changé entre-temps : vérifiez vos ventes avant de recommencer."};
    co_return std::vector{*successor};
}

}  // namespace

Task<VenteModel> recordSale(Providers providers, NewSale sale) {
    RecordWrite<VenteModel> write = newSale(providers, sale.request);
    write.begun = sale.begun;
    const auto hasNumbers = [](const SaleRequestLine& line) { return !line.imeis.isEmpty(); };
    if (std::ranges::any_of(sale.request.lignes, hasNumbers)) write.preparedFor = 1h;  // a device is sold only once
    if (const auto& corrected = sale.corrected) {
        write.place = pathOf(corrected->id) + "/modifier";
        write.send = [=, path = write.place] { return postSale(providers, path, bodyOf(sale.request)); };
        write.latest = [=] { return successorOf(providers, *sale.corrected, sale.request); };
        write.latestBefore = corrected->id;
    }
    return recordOnce<VenteModel>(providers, std::move(write));
}

Task<void> prepareSale(Providers providers) { return prepareRecord<VenteModel>(providers, newSale(providers, {})); }

namespace {

Task<std::optional<VenteModel>> cancelledSale(Providers providers, VenteModel sale) {
    if (co_await standingSale(providers, sale.id)) co_return std::optional<VenteModel>{};
    sale.statut = "annulee";
    co_return std::optional{sale};
}

}  // namespace

Task<VenteModel> cancelSale(Providers providers, VenteModel sale) {
    const QString path = pathOf(sale.id) + "/annuler";
    return changeOnce<VenteModel>(providers, {.place = path,
                                              .send = [=] { return postSale(providers, path, nullptr); },
                                              .changed = [=] { return cancelledSale(providers, sale); }});
}
