/*
 * Answers the owner's requests for sales, stock and profit figures, worked out afresh from the
 * shop's records. The reading handlers take their period from the call, let salesOf pick the sales
 * that count in it, and sum these through Figures or line by line. The two rankings share
 * firstRows, which sorts and cuts their rows. Counts of stock and devices ignore the period: they
 * show the state at the time of the request.
 */
#include <cmath>

#include "tests/service/route.h"
#include "tests/service/wire.h"

// The figures of a period, worked out of its sales.
namespace server {

namespace {

// Gives pointers into shop.sales, not copies, so the result holds only while that list stays
// unchanged. Leaving cancelled sales out here keeps them out of the sums built on it.
std::vector<const Sale*> salesOf(const Shop& shop, const Period& period) {
    std::vector<const Sale*> found;
    for (const Sale& sale : shop.sales)
        if (!sale.isCancelled && period.holds(sale.date)) found.push_back(&sale);
    return found;
}

// Running sums for one group of sales: a whole period, one day or one client. They start at zero,
// so a group without sales can be shown as it is.
struct Figures {
    int count = 0;
    Francs turnover = 0, cost = 0, profit = 0;

    void add(const Sale& sale) {
        ++count;
        turnover += sale.total();
        cost += sale.cost();
        profit += sale.margin();
    }
};

Json stockFigures(const Shop& shop) {
    int pieces = 0, reserved = 0, low = 0, out = 0;
    for (const StockItem& item : shop.stock) {
        const int quantity = shop.quantity(item);
        pieces += quantity;
        reserved += shop.reserved(item);
        // A low item lands in exactly one of two counts: with 2 pieces left it adds to low, with 0
        // to out. An item at 0 that isLow does not report is in neither.
        if (shop.isLow(item)) ++(quantity > 0 ? low : out);
    }
    return {{"unites", pieces},      {"valeur", shop.stockValue()},      {"references", shop.stock.size()},
            {"reservees", reserved}, {"disponibles", pieces - reserved}, {"sous_seuil", low},
            {"ruptures", out}};
}

Answer showDashboard(Call& call) {
    const Shop& shop = *call.shop;
    const Period period = periodOf(call);
    Figures figures;
    for (const Sale* sale : salesOf(shop, period)) figures.add(*sale);
    // Payments go by their own date, not by that of a sale, so this sum can differ from the
    // turnover of the same period.
    Francs received = 0;
    for (const Payment& payment : shop.payments)
        if (payment.isIncoming && !payment.isCancelled && period.holds(payment.date)) received += payment.amount;
    // Without turnover the rate is 0, which avoids a division by zero. A profit of 2500 on a
    // turnover of 10000 gives 25.0.
    const double marginRate = figures.turnover ? 100.0 * double(figures.profit) / double(figures.turnover) : 0;
    return data({{"chiffre_affaires", figures.turnover},
                 {"cout_achat", figures.cost},
                 {"benefice", figures.profit},
                 {"taux_marge", QString::number(marginRate, 'f', 1)},  // a rounded column comes as text
                 {"nombre_ventes", figures.count},
                 {"montant_encaisse", received},
                 {"soldes", balancesJson(shop)},
                 {"stock", stockFigures(shop)},
                 {"commandes", nullptr},
                 {"periode", {{"debut", isoDate(period.first)}, {"fin", isoDate(period.last)}}}});
}

// A point a day, also for the days without a sale.
Answer showEvolution(Call& call) {
    const Period period = periodOf(call);
    std::map<QDate, Figures> days;
    for (const Sale* sale : salesOf(*call.shop, period)) days[sale->date.date()].add(*sale);
    Json points = Json::array();
    // Starts at most 366 days before the last day, so an answer has no more than 367 points,
    // however long the period. Looking a day up with days[day] adds a zeroed entry where no sale
    // fell, which gives the empty days their point.
    for (QDate day = std::max(period.first, period.last.addDays(-366)); day <= period.last; day = day.addDays(1))
        points.push_back({{"jour", isoDate(day)},
                          {"ventes", days[day].count},
                          {"chiffre_affaires", days[day].turnover},
                          {"benefice", days[day].profit}});
    return data(points);
}

// Sorts by the given key, largest first; rows that tie keep the order they came in. With 3 rows, a
// limit of 5 gives 3, and one that is not a number reads as 0 and gives 1.
Json firstRows(const Call& call, std::vector<Json> rows, const char* order) {
    std::stable_sort(rows.begin(), rows.end(),
                     [&](const Json& a, const Json& b) { return a[order].get<Francs>() > b[order].get<Francs>(); });
    rows.resize(std::min<size_t>(rows.size(), std::max(call.query("limite").toInt(), 1)));
    return rows;
}

Answer listBestProducts(Call& call) {
    const auto sales = salesOf(*call.shop, periodOf(call));
    std::vector<Json> rows;
    for (const Product& product : call.shop->products) {
        Francs pieces = 0, turnover = 0, profit = 0;
        for (const Sale* sale : sales)
            for (const SaleLine& line : sale->lines)
                if (line.product == product.id) {
                    pieces += line.quantity;
                    turnover += sale->totalOf(line);
                    // Profit uses the cost kept on the line, not the product's present one: 2
                    // pieces for 5000 in all, at a cost of 2000 each, leave 1000.
                    profit += sale->totalOf(line) - line.quantity * line.cost;
                }
        if (pieces > 0)
            rows.push_back({{"id", product.id},
                            {"nom", product.name},
                            {"modele", orNull(product.model)},
                            {"unites", pieces},
                            {"chiffre_affaires", turnover},
                            {"benefice", profit}});
    }
    return data(firstRows(call, rows, "benefice"));
}

Answer listBestClients(Call& call) {
    const auto sales = salesOf(*call.shop, periodOf(call));
    std::vector<Json> rows;
    for (const Client& client : call.shop->clients) {
        Figures figures;
        for (const Sale* sale : sales)
            if (sale->client == client.id) figures.add(*sale);
        if (figures.count > 0)
            rows.push_back({{"id", client.id},
                            {"nom", client.name},
                            {"telephone", orNull(client.phone)},
                            {"achats", figures.count},
                            {"total", figures.turnover}});
    }
    return data(firstRows(call, rows, "total"));
}

// Profits and losses by phone model.
Answer showModelReport(Call& call) {
    const Shop& shop = *call.shop;
    const auto sales = salesOf(shop, periodOf(call));
    Json models = Json::array(), best;
    Francs soldInAll = 0, gainedInAll = 0, lostInAll = 0;
    for (const Product& product : shop.products) {
        if (!product.hasImei) continue;
        Francs sold = 0, gained = 0, lost = 0;
        for (const Sale* sale : sales)
            for (const SaleLine& line : sale->lines) {
                if (line.product != product.id) continue;
                sold += line.quantity;
                // A line goes whole to one side: a profit of 300 adds 300 to gained, one of -500
                // adds 500 to lost. Summing first and splitting afterwards would hide the losses.
                const Francs profit = sale->totalOf(line) - line.quantity * line.cost;
                (profit >= 0 ? gained : lost) += std::abs(profit);
            }
        int inStock = 0, missing = 0;
        for (const Device& device : shop.devices) {
            if (device.product != product.id) continue;
            inStock += device.isHere();
            if (device.state != "perdu") continue;
            ++missing;
            lost += device.cost;
        }
        if (sold + inStock + missing == 0) continue;
        models.push_back({{"produit", productJson(shop, product.id)},
                          {"vendus", sold},
                          {"en_stock", inStock},
                          {"appareils_perdus", missing},
                          {"gagne", gained},
                          {"perdu", lost},
                          {"net", gained - lost}});
        // Only a model that sold can be the best. The comparison is strict, so of two equal nets
        // the earlier product stays; with no sale at all, best stays null.
        if (sold > 0 && (best.is_null() || best["net"] < gained - lost)) best = models.back();
        soldInAll += sold;
        gainedInAll += gained;
        lostInAll += lost;
    }
    return data({{"totaux", {{"vendus", soldInAll}, {"gagne", gainedInAll}, {"perdu", lostInAll}}},
                 {"meilleur", best},
                 {"modeles", models}});
}

// Keeps the figures of a period as they are. Nothing lists such reports yet.
Answer saveReport(Call& call) {
    Form form{call};
    const QString type = form.choice("type", {"personnalise"});
    const auto first = form.date("du"), last = form.date("au");
    if (!first) form.refuse("du", "Ce champ est obligatoire.");
    if (!last) form.refuse("au", "Ce champ est obligatoire.");
    // finish() must stand before the answer, which reads both dates without a further test.
    form.finish();
    return created("Rapport enregistré.",
                   {{"id", call.shop->newId()}, {"type", type}, {"du", isoDate(*first)}, {"au", isoDate(*last)}});
}

}  // namespace

const Routes statisticsRoutes{
    {"GET /statistiques/tableau-de-bord", showDashboard, Access::Owner},
    {"GET /statistiques/evolution", showEvolution, Access::Owner},
    {"GET /statistiques/meilleurs-produits", listBestProducts, Access::Owner},
    {"GET /statistiques/meilleurs-clients", listBestClients, Access::Owner},
    {"GET /statistiques/bilan-modeles", showModelReport, Access::Owner},
    {"POST /statistiques/rapports", saveReport, Access::Owner},
};

}  // namespace server
