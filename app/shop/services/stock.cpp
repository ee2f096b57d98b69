/*
 * Works out which depot the shop is looking at, loads its goods and movements from the service and
 * derives what the stock and selling screens show. Loaders for the current depot build on
 * depotPath, which is empty where the shop has no depot: lists then come back empty, while the
 * detail of a product throws. For the stock screens, findArticles chooses between the service's
 * pages and the stock already loaded, and shownStockProvider filters and totals the outcome.
 * Loaders watch what they depend on, so another depot, another filter or a further page makes them
 * run again without an explicit call.
 */
#include "app/shop/services/stock.h"

#include "app/core/loading.h"
#include "app/core/paged_list.h"
#include "app/core/session.h"
#include "app/kit/text_format.h"
#include "app/shop/services/stock_reading.h"

// The limit for a walk through pages. With 14 pages at the service, isGrowing turns false at page
// 10 and totalsOf reports the stock as truncated.
constexpr qint64 mostPagesShown = 10;

// --- Depots

const Loader<std::vector<StockModel>> stocksProvider{
    [](Ref ref) { return loadHourly<std::vector<StockModel>>(ref, "/stocks"); }};

// It stays chosen when a session has expired: its user goes on with a form that names this depot.
const Provider<std::optional<qint64>> selectedStockIdProvider{[](Ref& ref) {
    // Nothing is read from it: the watch alone makes this provider start over, with no depot
    // chosen, when it changes.
    ref.watch(userChangesProvider);
    return std::optional<qint64>{};
}};

// The known depots serve on while the line is down: entries are typed then, too.
static Task<std::vector<StockModel>> watchDepots(Ref ref) {
    try {
        co_return co_await ref.watchLoaded(stocksProvider);
    } catch (const ApiException&) {
        // After a failed load the provider may still hold an earlier list. If it has none, the
        // exception goes on to the caller.
        const auto& known = ref.read(stocksProvider);
        if (!known.hasData()) throw;
        co_return *known;
    }
}

// Takes the chosen depot, else the one marked parDefaut, else the first of the list. With depots 3
// and 7, of which 7 is parDefaut, a chosen 5 matches nothing and gives 7. An empty choice equals
// no id, so it falls through in the same way. An empty list gives no depot.
const Loader<std::optional<StockModel>> selectedStockProvider{[](Ref ref) -> Task<std::optional<StockModel>> {
    const auto selected = ref.watch(selectedStockIdProvider);
    const std::vector<StockModel> stocks = co_await watchDepots(ref);
    const auto firstWhere = [&stocks](auto isMeant) { return std::ranges::find_if(stocks, isMeant); };
    auto found = firstWhere([&](const StockModel& stock) { return stock.id == selected; });
    if (found == stocks.end()) found = firstWhere([](const StockModel& stock) { return stock.parDefaut; });
    if (found == stocks.end()) found = stocks.begin();
    co_return found == stocks.end() ? std::nullopt : std::optional{*found};
}};

// The service's path to the current depot. It is empty in a shop without a depot.
static const Provider<QString> depotPathProvider{[](Ref& ref) {
    // This looks without waiting, so the path is empty also while the depot is still loading.
    const auto& stock = ref.watch(selectedStockProvider);
    return stock.hasData() && *stock ? QString{"/stocks/%1"}.arg((*stock)->id) : QString{};
}};
// Waits for the depot before it takes the path. Without the wait, a depot that is still loading
// would pass for a shop without one.
static Task<QString> depotPath(Ref ref) {
    co_await ref.watchLoaded(selectedStockProvider);
    co_return ref.watch(depotPathProvider);
}

// --- References

namespace {

using Articles = PageModel<ArticleStockModel>;

// The key under which articlesProvider holds a page, so equality decides what is shared. Comparing
// with a default query also tells whether anything was asked for. That works because depot is
// still empty then: watchArticles fills it in on its own copy.
struct ArticlesQuery {
    QString depot = {};  // its path
    QString search = {};
    bool isBelowThreshold = false;
    qint64 page = 1;
    bool operator==(const ArticlesQuery&) const = default;
};

// Without a depot there is no path to ask, so an empty page is given and no request made.
Task<Articles> fetchArticles(ApiClient client, ArticlesQuery wanted) {
    if (wanted.depot.isEmpty()) co_return Articles{};
    Json query = {{"page", wanted.page}, {"par_page", articlesInPage}, {"q", wanted.search}};
    if (wanted.isBelowThreshold) query["alerte"] = true;
    co_return co_await client.get<Articles>(wanted.depot + "/articles", query);
}

const Loader<Articles, ArticlesQuery> articlesProvider{
    [](Ref ref, ArticlesQuery wanted) { return fetchArticles(watchGoods(ref), wanted); }};

// Whether pages are still to come, up to the service's last page or the limit, whichever is
// smaller. Of 14 pages, page 9 still grows and page 10 doesn't; of 3 pages, it ends at page 3.
bool isGrowing(const Articles& loaded) { return loaded.pageCourante < std::min(mostPagesShown, loaded.dernierePage); }

// Compares whole labels, not parts of them, so a longer name that merely contains the sought one
// doesn't end the walk.
bool holdsCalled(const Articles& loaded, const QString& name) {
    return std::ranges::any_of(loaded.elements, [text = searchForm(name)](const ArticleStockModel& article) {
        return searchForm(stockArticleLabel(article)) == text;
    });
}

// All that is here by now, up to the article of this name. One page after the other is asked for, and each that comes
// makes the watcher load again.
Task<Articles> watchArticles(Ref ref, ArticlesQuery wanted, QString soughtName = {}) {
    wanted.depot = co_await depotPath(ref);
    Articles all = co_await ref.watchLoaded(articlesProvider, wanted);
    // A page may hold earlier data while it loads again. Its data is used, but from there on pages
    // are peeked at instead of watched, so that they aren't all asked for at once.
    bool isAsking = false;
    while (isGrowing(all) && !holdsCalled(all, soughtName)) {
        ++wanted.page;
        const auto* next = isAsking ? ref.peek(articlesProvider, wanted) : &ref.watch(articlesProvider, wanted);
        // A page that isn't here yet ends the walk with what was gathered. pageCourante then stays
        // at the last page added, by which isGrowing tells callers that more is to come.
        if (!next || !next->hasData()) break;
        isAsking |= next->isLoading;
        all.elements.insert(all.elements.end(), (*next)->elements.begin(), (*next)->elements.end());
        all.pageCourante = wanted.page;
    }
    co_return all;
}

}  // namespace

// --- To sell from

SellableArticles articlesMatching(const QString& search, std::optional<Rayon> kind, const SellableArticles& articles) {
    // Just the typed text is prepared here, as searchText already is. The articles keep their
    // order, and without a kind all kinds pass.
    const QString wanted = searchForm(search);
    SellableArticles found;
    std::ranges::copy_if(articles, std::back_inserter(found), [&](const auto& article) {
        return (!kind || article->kind == kind) && article->searchText.contains(wanted);
    });
    return found;
}

// A kind without articles has no entry, rather than a zero.
std::map<Rayon, int> countByKind(const SellableArticles& articles) {
    std::map<Rayon, int> counts;
    for (const auto& article : articles) ++counts[article->kind];
    return counts;
}

// --- Beyond the stock in hand

const Provider<UsualPrices> foundPricesProvider{nothingChosen<UsualPrices>};

const Loader<SellableArticles, QString> articlesFoundProvider{[](Ref ref, QString search) -> Task<SellableArticles> {
    StockToSell found;
    learn(found, (co_await watchArticles(ref, {.search = search}, search)).elements);
    // Read, not watched: this loader sets the same provider below and would otherwise depend on
    // its own writing. Prices from earlier searches are kept, and a product found again gets the
    // newer price.
    UsualPrices prices = ref.read(foundPricesProvider);
    prices.insert(found.prices);
    ref.set(foundPricesProvider, std::move(prices));
    co_return inStock(found.all);
}};

UsualPrices usualPrices(const Providers& providers) {
    UsualPrices prices = providers.read(foundPricesProvider);
    // Inserted last, so the stock in hand wins. A product found at 500 by a search and held at 450
    // gives 450.
    prices.insert(providers.read(stockInHandProvider).prices);
    return prices;
}

// --- As the stock screens show it

const Provider<StockFilters> stockFiltersProvider{nothingChosen<StockFilters>};
const Provider<bool> showsMovementsProvider{nothingChosen<bool>};

void showStockOf(const Providers& providers, std::optional<Rayon> kind, FiltreStock state) {
    // Sets a whole new value, so that the search and the brand of an earlier visit are cleared
    // along with the state.
    providers.set(stockFiltersProvider, {.state = state});
    providers.set(shownStockKindProvider, kind);
    providers.set(showsMovementsProvider, false);
}

namespace {

// Counts articles by the id of their brand; those without a product or brand are passed over. The
// sort is stable, so two brands with 3 references each stay in the order in which they were met.
std::vector<BrandCount> brandsOf(const std::vector<ArticleStockModel>& articles) {
    std::vector<BrandCount> brands;
    for (const ArticleStockModel& article : articles) {
        if (!article.produit || !article.produit->marque) continue;
        const MarqueProduitModel& brand = *article.produit->marque;
        const auto known = std::ranges::find(brands, brand.id, [](const BrandCount& count) { return count.brand.id; });
        if (known == brands.end())
            brands.push_back({brand, 1});
        else
            ++known->references;
    }
    std::ranges::stable_sort(brands, std::greater{}, &BrandCount::references);
    return brands.size() < 2 ? std::vector<BrandCount>{} : brands;
}

// While pages are still to come, only the service's own count is known.
StockTotals totalsOf(const std::vector<ArticleStockModel>& shown, const Articles& loaded) {
    StockTotals totals{.isTruncated = loaded.dernierePage > mostPagesShown};
    // Equal sizes mean that the filters dropped nothing, so the service's total holds, including
    // pages that aren't loaded. Otherwise the number stays unknown until the pages are in.
    if (shown.size() == loaded.elements.size()) totals.references = loaded.total;
    // Leaves units unset, which is how ShownStock::isGrowing knows that pages are still coming.
    if (isGrowing(loaded)) return totals;
    double units = 0, valueAtCost = 0, belowThreshold = 0;
    for (const ArticleStockModel& article : shown) {
        units += article.quantite;
        valueAtCost += double(article.quantite) * double(article.coutMoyen);
        belowThreshold += article.isBelowThreshold();
    }
    // If 12 of 40 loaded articles are shown, references was left unset and becomes 12. In a
    // truncated stock the units and values cover the loaded articles alone.
    return {units, valueAtCost, belowThreshold, totals.references.value_or(shown.size()), totals.isTruncated};
}

// An article without a product gets the kind of an empty one, so that it is still counted
// somewhere.
Rayon kindOf(const ArticleStockModel& article) { return kindOf(article.produit.value_or(ProduitModel{})); }

ArticlesQuery queryFor(const StockFilters& filters) {
    const QString search = filters.search.trimmed();
    // A single character counts as no search: "a" lists the whole stock, "ab" is looked for.
    // Brand, kind and the sold-out state aren't part of the query; shownStockProvider applies them
    // afterwards.
    return {.search = search.size() < 2 ? QString{} : search, .isBelowThreshold = filters.state == FiltreStock::seuil};
}

// The stock to sell from, which follows what moves: each page that comes makes the watcher load again.
Task<StockToSell> watchStock(Ref ref) {
    const QString depot = co_await depotPath(ref);
    if (depot.isEmpty()) co_return StockToSell{};
    const auto& reading = ref.watch(stockToSellProvider);
    const StockToSell& here = ref.watch(stockInHandProvider);
    // The stock in hand may still be that of the depot looked at before, so its id is checked
    // against the current path.
    const bool isOfDepot = depot == QString{"/stocks/%1"}.arg(here.depot);
    // A stock that is still filling up is good enough, unless its load failed or its data is old.
    // In those cases the load itself is awaited.
    if (isOfDepot && !reading.hasFailed() && !reading.oldSince) co_return here;
    co_return co_await ref.load(stockToSellProvider);
}

// What is here, as the service would list it.
Articles listOf(const StockToSell& stock, const ArticlesQuery& wanted) {
    // Just the unnarrowed list counts as growing. A narrowed one is taken as complete over what is
    // here.
    const bool isGrowing = stock.hasMore && wanted == ArticlesQuery{};
    const QString text = searchForm(wanted.search);
    Articles list;
    for (const auto& known : stock.all) {
        const bool isMeant =
            known->searchText.contains(text) && (!wanted.isBelowThreshold || known->article.isBelowThreshold());
        // total counts each match, while elements stops at the page limit. If a page held 50, the
        // 501st match would raise total to 501 without being added.
        if (isMeant && ++list.total <= mostPagesShown * articlesInPage) list.elements.push_back(known->article);
    }
    // The articles here are but a part, so the depot's own number of references replaces the
    // count.
    if (isGrowing) list.total = stock.references;
    // Rounds up: at 50 to a page, 101 articles make (101 + 49) / 50 = 3 pages, and none make 0.
    list.dernierePage = (list.total + articlesInPage - 1) / articlesInPage;
    // Rounds down to full pages while growing: 120 of 130 articles at 50 to a page give page 2 of
    // 3, so isGrowing holds and the totals wait.
    list.pageCourante = isGrowing ? std::ssize(list.elements) / articlesInPage : list.dernierePage;
    return list;
}

// The service is asked only for what isn't here. Where it doesn't answer, a search goes through what is.
Task<Articles> findArticles(Ref ref, ArticlesQuery wanted) {
    const auto& whole = ref.watch(stockToSellProvider);
    // Once the whole stock is loaded, narrowed queries are answered from it without a request. The
    // fallback stands after the try because C++ allows no co_await inside a catch.
    if (wanted != ArticlesQuery{} && (!whole.hasData() || whole->hasMore)) {
        try {
            co_return co_await watchArticles(ref, wanted);
        } catch (const ApiException&) {
        }
    }
    co_return listOf(co_await watchStock(ref), wanted);
}

}  // namespace

const Loader<ShownStock> shownStockProvider{[](Ref ref) -> Task<ShownStock> {
    const StockFilters filters = ref.watch(stockFiltersProvider);
    const std::optional<Rayon> kind = ref.watch(shownStockKindProvider);
    const Articles loaded = co_await findArticles(ref, queryFor(filters));

    const std::optional<StockModel> depot = co_await ref.watchLoaded(selectedStockProvider);
    ShownStock stock{.depot = depot ? depot->id : 0};
    for (const ArticleStockModel& article : loaded.elements) {
        // With a brand chosen, an article without a product or brand drops out.
        const bool isOfBrand = filters.brand && article.produit && article.produit->marque &&
                               article.produit->marque->id == filters.brand->id;
        if ((filters.state != FiltreStock::rupture || article.quantite <= 0) && (!filters.brand || isOfBrand) &&
            (!kind || kindOf(article) == kind))
            stock.articles.push_back(article);
    }
    stock.totals = totalsOf(stock.articles, loaded);
    // Brands and units by kind would change with each page, so they are left empty until the last
    // one is in.
    if (stock.isGrowing()) co_return stock;
    // Counted over all that was loaded, not over stock.articles. Otherwise choosing one brand or
    // kind would make the others vanish from the choices.
    stock.brands = brandsOf(loaded.elements);
    for (const ArticleStockModel& article : loaded.elements) stock.unitsByKind[kindOf(article)] += article.quantite;
    co_return stock;
}};

void reloadShownStock(const Providers& providers) {
    readWholeStockAgain(providers);
    providers.invalidate(stocksProvider);
    providers.loadAgainWhatIsWatched();
}

const Loader<std::vector<ArticleStockModel>, Rayon> articlesOfKindProvider{
    [](Ref ref, Rayon kind) -> Task<std::vector<ArticleStockModel>> {
        std::vector<ArticleStockModel> articles;
        // Goes by watchStock, out of reach of the screens' filters. While the stock is filling up
        // the list is partial, and it is built again as more comes.
        for (const auto& known : (co_await watchStock(ref)).all)
            if (known->kind == kind) articles.push_back(known->article);
        co_return articles;
    }};

QString otherDepot(const Context& page) {
    const auto& all = page.watch(stocksProvider);
    const auto& chosen = page.watch(selectedStockProvider);
    if (!all.hasData() || !chosen.hasData() || !*chosen) return {};
    const bool hasOwn = std::ranges::any_of(*all, &StockModel::parDefaut);
    // Where no depot is marked, the first one counts as the shop's own, as in
    // selectedStockProvider. With unmarked depots 3 and 7, looking at 7 gives its name and looking
    // at 3 gives nothing.
    const bool isOwn = hasOwn ? (*chosen)->parDefaut : (*chosen)->id == all->front().id;
    return isOwn ? QString{} : (*chosen)->nom;
}

QString depotNote(const Context& page) {
    const QString depot = otherDepot(page);
    return depot.isEmpty() ? QString{} : "Dépôt : " + depot;
}

// --- Movements

using Movements = PageModel<MouvementStockModel>;

// Serves both the journal and the movements of one product, which differ in their query alone.
// Without a depot it gives an empty page.
static Task<Movements> fetchMovements(Ref ref, Json query) {
    const ApiClient client = watchGoods(ref);
    const QString depot = co_await depotPath(ref);
    if (depot.isEmpty()) co_return Movements{};
    co_return co_await client.get<Movements>(depot + "/mouvements", query);
}

const Provider<qint64> stockMovementsPageProvider{[](Ref& ref) {
    ref.watch(selectedStockIdProvider);  // the movements of another depot begin with their first page
    return qint64{1};
}};

const Loader<Movements> stockMovementsProvider{[](Ref ref) {
    return fetchMovements(ref, {{"page", ref.watch(stockMovementsPageProvider)}});
}};

const Loader<std::vector<MouvementStockModel>, qint64> referenceMovementsProvider{
    [](Ref ref, qint64 product) -> Task<std::vector<MouvementStockModel>> {
        // Asks for the first page alone, so a product's list ends where that page does.
        co_return (co_await fetchMovements(ref, {{"page", 1}, {"produit_id", product}})).elements;
    }};

const Loader<DetailArticleModel, qint64> articleDetailProvider{[](Ref ref, qint64 product) -> Task<DetailArticleModel> {
    const ApiClient client = watchGoods(ref);
    const QString depot = co_await depotPath(ref);
    // Unlike the lists, a single product has no empty answer that would make sense here.
    if (depot.isEmpty()) throw ApiException{"Aucun dépôt n’est configuré."};
    co_return co_await client.get<DetailArticleModel>(depot + QString{"/articles/%1/appareils"}.arg(product));
}};

// Only the depot's list tells these facts. The product is found there by its name.
Task<std::optional<ArticleStockModel>> articleInDepot(Providers providers, qint64 depot, ProduitModel product) {
    const PageSource<ArticleStockModel> pages = [=](qint64 page) {
        return ApiClient{providers}.getFresh<Articles>(
            QString{"/stocks/%1/articles"}.arg(depot),
            {{"page", page}, {"par_page", articlesInPage}, {"q", product.nom}});
    };
    // The name merely narrows the list, and several products may match it. The id decides.
    const auto isMeant = [id = product.id](const ArticleStockModel& article) { return article.produitId == id; };
    co_return co_await findInPages<ArticleStockModel>(pages, isMeant);
}

const Loader<std::optional<ArticleStockModel>, qint64> stockArticleProvider{
    [](Ref ref, qint64 product) -> Task<std::optional<ArticleStockModel>> {
        // The client it gives isn't needed: articleInDepot makes its own and watches nothing, so
        // this call ties the loader to changes of the goods.
        watchGoods(ref);
        // Comes first because it turns the id into a product with the name that articleInDepot
        // searches by.
        const DetailArticleModel detail = co_await ref.watchLoaded(articleDetailProvider, product);
        const std::optional<StockModel> depot = co_await ref.watchLoaded(selectedStockProvider);
        std::optional<ArticleStockModel> article;
        if (depot) article = co_await articleInDepot(ref, depot->id, detail.produit);
        if (article) article->produit = detail.produit;
        co_return article;
    }};

const Loader<std::vector<ArticleStockModel>> stockAlertsProvider{[](Ref ref) -> Task<std::vector<ArticleStockModel>> {
    co_return (co_await watchGoods(ref).get<Articles>("/stocks/alertes")).elements;
}};

const Loader<std::vector<TransferDestination>> transferDestinationsProvider{
    [](Ref ref) { return ref.watch(apiClientProvider).get<std::vector<TransferDestination>>("/stocks/destinations"); }};
