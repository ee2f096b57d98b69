#include "app/shop/services/sales.h"

#include <set>

#include "app/core/write_once.h"
#include "app/kit/text_format.h"
#include "app/shop/services/debt_reminders.h"
#include "app/shop/services/payments.h"
#include "app/shop/services/stock.h"

namespace {

QString pathOf(qint64 id) { return QString{"/ventes/%1"}.arg(id); }

using Sales = PageModel<VenteModel>;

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

Task<Sales> fetchSalesPage(Providers providers, SalesFilters filters, qint64 page) {
    return ApiClient{providers}.get<Sales>(
        "/ventes", {{"page", page}, {"du", firstDayOf(filters.period)}, {"q", filters.search.trimmed()}});
}

}  // namespace

const PagedList<Sales, SalesFilters> salesListProvider = pagedList<fetchSalesPage>();

const Provider<SalesFilters> salesFiltersProvider{nothingChosen<SalesFilters>};

SalesPageTotals totalsOf(const std::vector<VenteModel>& sales) {
    SalesPageTotals totals;
    for (const VenteModel& sale : sales) {
        if (sale.isCancelled()) continue;
        ++totals.count;
        totals.sold += sale.totalVente;
        totals.toCollect += sale.amountDue();
        totals.margin += sale.margin().value_or(0);
    }
    return totals;
}

const Loader<VenteModel, qint64> saleDetailProvider{
    [](Ref ref, qint64 id) { return watchShopData(ref).get<VenteModel>(pathOf(id)); }};

Task<std::optional<VenteModel>> standingSale(Providers providers, qint64 id) {
    constexpr int notFound = 404;
    try {
        const VenteModel sale = co_await ApiClient{providers}.getFresh<VenteModel>(pathOf(id));
        if (!sale.isCancelled()) co_return sale;
    } catch (const ApiException& failure) {
        if (failure.statusCode != notFound) throw;
    }
    co_return std::nullopt;
}

// --- Recording

namespace {

// The goods of a sale, which can be compared in any order.
struct Goods {
    std::map<qint64, qint64> units;  // the quantity of each product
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
    if (!isSame) return Likeness::Similar;
    const auto hasNumbers = [](const SaleRequestLine& line) { return !line.imeis.isEmpty(); };
    // A device is sold only once, so its number proves that this is the sale.
    return std::ranges::any_of(sent.lignes, hasNumbers) ? Likeness::Unmistakable : Likeness::Equal;
}

QString described(const VenteModel& sale) {
    return sale.numero + " · " + (sale.client ? sale.client->nom : "Client de passage") + " · " +
           formatMoney(sale.totalVente) + clockSuffix(sale.saleDate());
}

RecordWrite<VenteModel> newSale(SaleRequest request) {
    return {.path = "/ventes",
            .body = bodyOf(request),
            .likeness = [=](const VenteModel& found) { return likeness(request, found); },
            .text = described};
}

// A correction cancels the sale and records another with the same date and time, so it may be far down the list.
Task<std::optional<VenteModel>> replacementOf(Providers providers, VenteModel old) {
    const auto date = old.saleDate();
    if (!date) co_return std::nullopt;
    const QDate day = date->toLocal().date();
    const PageSource<VenteModel> ofThatDay = [=](qint64 page) {
        return ApiClient{providers}.getFresh<Sales>("/ventes", {{"page", page}, {"du", day}, {"au", day}});
    };
    const auto isMeant = [=](const VenteModel& found) {
        return found.id > old.id && !found.isCancelled() && found.saleDate() == date;
    };
    const auto isLater = [=](const VenteModel& found) { return date->isBefore(found.saleDate().value_or(*date)); };
    co_return co_await findInOrder<VenteModel>(ofThatDay, isMeant, isLater);
}

// Fails when it would take more back than the user knows of.
Task<bool> stands(Providers providers, VenteModel sale) {
    const auto now = co_await standingSale(providers, sale.id);
    if (now && now->montantPaye != sale.montantPaye)
        throw changedMeanwhile(providers, tellPayment(sale.montantPaye, now->montantPaye, now->amountDue()));
    co_return now.has_value();
}

// None while the old sale stands. A colleague may have been quicker.
Task<std::optional<VenteModel>> onceCorrected(Providers providers, VenteModel old, SaleRequest request) {
    if (co_await stands(providers, old)) co_return std::nullopt;
    const auto replacement = co_await replacementOf(providers, old);
    if (!replacement || likeness(request, *replacement) < Likeness::Equal)
        throw changedMeanwhile(providers,
                               "Cette vente a changé entre-temps : vérifiez vos ventes avant de recommencer.");
    co_return replacement;
}

Task<VenteModel> recordCorrection(Providers providers, VenteModel old, SaleRequest request) {
    const QString path = pathOf(old.id) + "/modifier";
    return changeOnce<VenteModel>(providers,
                                  {.path = path,
                                   .send = [=] { return ApiClient{providers}.post<VenteModel>(path, bodyOf(request)); },
                                   .changed = [=] { return onceCorrected(providers, old, request); }});
}

// An answer may leave out what has moved.
void noteMoved(const Providers& providers, const std::vector<ArticleVente>& articles) {
    std::vector<ProduitModel> goods;
    for (const ArticleVente& article : articles)
        if (article.produit) goods.push_back(*article.produit);
    if (!goods.empty() && goods.size() == articles.size()) noteChanged(providers, std::move(goods));
}

// Mostly somebody else was quicker with one of these, or they have left without an answer.
void noteNotSold(const Providers& providers, const std::vector<SaleRequestLine>& lines) {
    std::vector<ProduitModel> goods;
    for (const SaleRequestLine& line : lines) goods.push_back({.id = line.produitId});
    noteChanged(providers, std::move(goods));
}

}  // namespace

Task<VenteModel> recordSale(Providers providers, NewSale sale) {
    RecordWrite<VenteModel> write = newSale(sale.request);
    write.begun = sale.begun;
    VenteModel recorded;
    try {
        recorded = co_await (sale.corrected ? recordCorrection(providers, *sale.corrected, sale.request)
                                            : recordOnce<VenteModel>(providers, std::move(write)));
    } catch (const ApiException&) {
        noteNotSold(providers, sale.request.lignes);
        throw;
    }
    if (providers.isOwnerHere()) {  // it is there to be shown, line or not
        providers.setData(saleDetailProvider, recorded.id, recorded);
        providers.invalidate(saleDetailProvider, recorded.id);
    }
    std::vector<ArticleVente> moved = recorded.articles;
    if (sale.corrected) {
        forgetRemindersOfSale(sale.corrected->id);
        std::ranges::copy(sale.corrected->articles, std::back_inserter(moved));
    }
    noteMoved(providers, moved);
    co_return recorded;
}

Task<void> prepareSale(Providers providers) { return prepareRecord<VenteModel>(providers, newSale({})); }

static Task<bool> isCancelledNow(Providers providers, VenteModel sale) {
    if (co_await stands(providers, sale)) co_return false;
    if (const auto replacement = co_await replacementOf(providers, sale))
        throw changedMeanwhile(
            providers, "Cette vente vient d’être remplacée par " + replacement->numero + " : annulez plutôt celle-là.");
    co_return true;
}

Task<VenteModel> cancelSale(Providers providers, VenteModel sale) {
    const Condition isCancelled = [=] { return isCancelledNow(providers, sale); };
    co_await isCancelled();
    co_await changeOnce(providers, {"POST", pathOf(sale.id) + "/annuler"}, isCancelled);
    noteMoved(providers, sale.articles);
    forgetRemindersOfSale(sale.id);
    sale.statut = "annulee";
    sale.resteAPayer = 0;
    co_return sale;
}
