#include "app/shop/services/statistics.h"

#include "app/core/paged_list.h"
#include "app/core/session.h"
#include "app/core/write_once.h"

template <class T>
static Task<std::vector<T>> bestOf(ApiClient client, QString ranking) {
    constexpr int rows = 10;
    return client.get<std::vector<T>>("/statistiques/" + ranking, {{"limite", rows}});
}

QString labelOf(Periode period) {
    switch (period) {
        case Periode::aujourdhui: return "Aujourd’hui";
        case Periode::septJours: return "7 derniers jours";
        case Periode::ceMois: return "Ce mois";
        case Periode::moisDernier: return "Mois dernier";
        case Periode::troisMois: return "3 derniers mois";
    }
    return {};
}

StatsDateRange rangeOf(Periode period) {
    const QDate today = now().date(), month = today.addDays(1 - today.day());
    switch (period) {
        case Periode::aujourdhui: return {today, today};
        case Periode::septJours: return {today.addDays(-6), today};
        case Periode::ceMois: return {month, today};
        case Periode::moisDernier: return {month.addMonths(-1), month.addDays(-1)};
        case Periode::troisMois: return {month.addMonths(-2), today};
    }
    return {};
}

Json queryFor(const StatsDateRange& days) { return {{"du", days.from}, {"au", days.to}}; }

const Provider<Periode> statsPeriodProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    return Periode::ceMois;
}};

const Provider<std::optional<StatsDateRange>> statsOwnDaysProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    return std::optional<StatsDateRange>{};
}};

const Loader<TableauDeBord, StatsDateRange> shopFiguresProvider{[](Ref ref, StatsDateRange days) {
    return watchShopData(ref).get<TableauDeBord>("/statistiques/tableau-de-bord", queryFor(days));
}};

const Loader<std::vector<DailyStatsPoint>, StatsDateRange> salesByDayProvider{[](Ref ref, StatsDateRange days) {
    return watchShopData(ref).get<std::vector<DailyStatsPoint>>("/statistiques/evolution", queryFor(days));
}};

const Loader<std::vector<TopModelRow>> topModelsProvider{
    [](Ref ref) { return bestOf<TopModelRow>(watchShopData(ref), "meilleurs-produits"); }};

const Loader<std::vector<TopClientRow>> topClientsProvider{
    [](Ref ref) { return bestOf<TopClientRow>(watchShopData(ref), "meilleurs-clients"); }};

const Loader<ModelReport, QDate> modelReportProvider{[](Ref ref, QDate since) {
    return watchShopData(ref).get<ModelReport>("/statistiques/bilan-modeles", {{"du", since}});
}};

// Old answers from the cache aren't taken, since the printed statement wouldn't tell that they are old.
static Task<PageModel<StatementSale>> fetchStatementPage(Providers providers, StatsDateRange days, qint64 page) {
    const Json query = {{"statut", "terminee"},
                        {"du", isoDate(days.from)},
                        {"au", isoDate(days.to) + " 23:59:59"},
                        {"par_page", 100},
                        {"page", page}};
    return ApiClient{providers}.getFresh<PageModel<StatementSale>>("/ventes", query);
}

Task<std::vector<StatementSale>> fetchStatementSales(Providers providers, StatsDateRange days) {
    const PageSource<StatementSale> pages = [=](qint64 page) { return fetchStatementPage(providers, days, page); };
    const int session = providers.read(sessionRevisionProvider);
    auto sales = (co_await allPages<StatementSale>(pages, std::numeric_limits<qint64>::max())).elements;
    if (providers.read(sessionRevisionProvider) != session)
        throw ApiException{"Vous avez changé de boutique entre-temps : demandez le relevé de nouveau."};
    std::ranges::stable_sort(sales, {}, [](const StatementSale& sale) {
        return std::pair{sale.dateVente ? sale.dateVente->microseconds() : std::numeric_limits<qint64>::min(),
                         sale.numero};
    });
    // A sale that is recorded between two pages moves others on to the next page, where they come a second time.
    const auto repeated = std::ranges::unique(sales, [](const StatementSale& one, const StatementSale& next) {
        return !one.numero.isEmpty() && one == next;
    });
    sales.erase(repeated.begin(), repeated.end());
    co_return sales;
}

Task<void> saveReport(Providers providers, StatsDateRange days) {
    Json report = {{"type", "personnalise"}};
    report.update(queryFor(days));
    co_await sendUnseen(providers, {"POST", "/statistiques/rapports", report, true},
                        "La connexion a coupé : le rapport est peut-être déjà enregistré.");
}

const Loader<std::optional<DaySalesComparison>, QDate> salesOfTheDayProvider{
    [](Ref ref, QDate day) -> Task<std::optional<DaySalesComparison>> {
        const ApiClient client = watchShopData(ref);
        constexpr auto path = "/statistiques/evolution";
        constexpr int refused = 403;
        const auto& session = ref.read(sessionProvider).session;
        const bool isEmployee = session && session->hasAccessList();  // whose owner may keep the totals to himself
        if (isEmployee && isRefused(ref, path)) co_return std::nullopt;
        try {
            co_return compareDays(
                co_await client.get<std::vector<DailyStatsPoint>>(path, queryFor({day.addDays(-7), day})), day);
        } catch (const ApiException& failure) {
            if (!isEmployee || failure.statusCode != refused) throw;
        }
        co_return std::nullopt;
    }};

DaySalesComparison compareDays(const std::vector<DailyStatsPoint>& points, const QDate& today) {
    const auto dayOf = [&](int daysAgo) {
        const QDate date = today.addDays(-daysAgo);
        DailyStatsPoint day{.jour = DateTime::local(date.year(), date.month(), date.day())};
        for (const DailyStatsPoint& point : points)
            if (point.jour.date() == date) day = point;
        return day;
    };
    return {dayOf(0), dayOf(1), dayOf(7)};
}
