#include "app/shop/services/stock.h"

#include <QScopeGuard>
#include <set>

#include "app/core/loading.h"
#include "app/core/paged_list.h"
#include "app/core/session.h"
#include "app/kit/text_format.h"

constexpr qint64 pageSize = 100;
constexpr qint64 mostPagesShown = 10, mostPagesSold = 50;

// --- Depots

const Loader<std::vector<StockModel>> stocksProvider{
    [](Ref ref) { return loadHourly<std::vector<StockModel>>(ref, "/stocks"); }};

// It stays chosen when a session has expired: its user goes on with a form that names this depot.
const Provider<std::optional<qint64>> selectedStockIdProvider{[](Ref& ref) {
    ref.watch(userChangesProvider);
    return std::optional<qint64>{};
}};

// The known depots serve on while the line is down: entries are typed then, too.
static Task<std::vector<StockModel>> watchDepots(Ref ref) {
    try {
        co_return co_await ref.watchLoaded(stocksProvider);
    } catch (const ApiException&) {
        const auto& known = ref.read(stocksProvider);
        if (!known.hasData()) throw;
        co_return *known;
    }
}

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
    const auto& stock = ref.watch(selectedStockProvider);
    return stock.hasData() && *stock ? QString{"/stocks/%1"}.arg((*stock)->id) : QString{};
}};
static Task<QString> depotPath(Ref ref) {
    co_await ref.watchLoaded(selectedStockProvider);
    co_return ref.watch(depotPathProvider);
}

// --- References

namespace {

using Articles = PageModel<ArticleStockModel>;

struct ArticlesQuery {
    QString depot = {};  // its path
    QString search = {};
    bool isBelowThreshold = false;
    qint64 page = 1;
    bool operator==(const ArticlesQuery&) const = default;
};

Task<Articles> fetchArticles(ApiClient client, ArticlesQuery wanted) {
    if (wanted.depot.isEmpty()) co_return Articles{};
    Json query = {{"page", wanted.page}, {"par_page", pageSize}, {"q", wanted.search}};
    if (wanted.isBelowThreshold) query["alerte"] = true;
    co_return co_await client.get<Articles>(wanted.depot + "/articles", query);
}

const Loader<Articles, ArticlesQuery> articlesProvider{
    [](Ref ref, ArticlesQuery wanted) { return fetchArticles(watchGoods(ref), wanted); }};

bool isGrowing(const Articles& loaded) { return loaded.pageCourante < std::min(mostPagesShown, loaded.dernierePage); }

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
    bool isAsking = false;
    while (isGrowing(all) && !holdsCalled(all, soughtName)) {
        ++wanted.page;
        const auto* next = isAsking ? ref.peek(articlesProvider, wanted) : &ref.watch(articlesProvider, wanted);
        if (!next || !next->hasData()) break;
        isAsking |= next->isLoading;
        all.elements.insert(all.elements.end(), (*next)->elements.begin(), (*next)->elements.end());
        all.pageCourante = wanted.page;
    }
    co_return all;
}

// --- To sell from

std::shared_ptr<const SellableArticle> sellable(const ArticleStockModel& article) {
    const ProduitModel product = article.produit.value_or(ProduitModel{});
    const QString label = stockArticleLabel(article);
    const QString brand = product.marque ? product.marque->nom : QString{};
    return std::make_shared<const SellableArticle>(
        SellableArticle{article, label, searchForm(label) + '\n' + searchForm(brand), kindOf(product)});
}

// Known articles stay where they are.
void update(StockToSell& stock, const std::vector<ArticleStockModel>& articles) {
    std::map<qint64, std::shared_ptr<const SellableArticle>> now;  // by product
    for (const ArticleStockModel& article : articles) {
        qint64& price = stock.prices[article.produitId];
        if (article.produit) price = article.usualPrice().value_or(0);
        now[article.produitId] = sellable(article);
    }
    for (auto& known : stock.all)
        if (const auto news = now.extract(known->article.produitId)) known = news.mapped();
    for (const ArticleStockModel& article : articles)
        if (const auto news = now.extract(article.produitId)) stock.all.push_back(news.mapped());
}

SellableArticles inStock(const SellableArticles& all) {
    SellableArticles articles;
    std::ranges::copy_if(all, std::back_inserter(articles),
                         [](const auto& each) { return each->article.produit && each->article.available() > 0; });
    return articles;
}

// The stock in hand, and how far it has followed what moves.
struct StockReading {
    StockToSell stock = {};
    qint64 latestMovement = 0;
    std::map<int, std::vector<ProduitModel>> changed = {};  // by the revision of the goods that this has led to
    int revision = 0;                                       // up to which these were read again
    bool isJournalDue = true, isAllDue = true;              // the one tells what has moved, the other is for the rest
    bool knowsMovements = false;                            // not everybody may open the journal
    std::optional<double> allReadAt = {};
    double allReadFor = 0;

    // Only a new reading tells what others have changed, such as prices. A long one is done less often.
    bool isOld() const {
        constexpr double young = 30'000;
        return isAllDue || !allReadAt ||
               uptime() - *allReadAt > std::max(young, (knowsMovements ? 50 : 10) * allReadFor);
    }
    qint64 piecesOf(qint64 product) const {
        const auto known =
            std::ranges::find(stock.all, product, [](const auto& each) { return each->article.produitId; });
        return known == stock.all.end() ? 0 : (*known)->article.quantite;
    }
};
using Reading = std::shared_ptr<StockReading>;

// Articles are sorted once all are there: until then they stay where they are, and others come after them.
void publish(const Ref& ref, StockReading& reading) {
    if (!ref.isCurrent()) return;
    StockToSell& stock = reading.stock;
    stock.articles = inStock(stock.all);
    if (reading.allReadAt) std::ranges::stable_sort(stock.articles, {}, &SellableArticle::searchText);
    ref.set(stockInHandProvider, stock);
}

const Provider<Reading> stockReadingProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    ref.watch(selectedStockIdProvider);
    return std::make_shared<StockReading>(StockReading{.revision = ref.read(goodsRevisionProvider)});
}};

Task<void> readAgain(Ref ref, Reading reading, std::vector<ProduitModel> goods) {
    for (const ProduitModel& product : goods) {
        // Articles beyond the stock in hand are found by the service, as they are then.
        if (reading->stock.hasMore && !reading->stock.prices.contains(product.id)) continue;
        const auto now = co_await articleInDepot(ref, reading->stock.depot, product);
        if (!ref.isCurrent()) co_return;
        SellableArticles& all = reading->stock.all;
        const size_t known = all.size();
        if (now)
            update(reading->stock, {*now});
        else
            std::erase_if(all, [&product](const auto& each) { return each->article.produitId == product.id; });
        if (all.size() > known) std::ranges::rotate(all, all.end() - 1);  // new goods are seen first, until all is read
        publish(ref, *reading);
    }
}

// Reads again what the shop itself has changed.
Task<void> readChanged(Ref ref, Reading reading) {
    while (ref.isCurrent() && reading->revision < ref.read(goodsRevisionProvider)) {
        const int next = reading->revision + 1;
        const auto changed = reading->changed.find(next);
        if (changed == reading->changed.end())
            reading->isAllDue = true;
        else if (changed->second.empty())
            (reading->knowsMovements ? reading->isJournalDue : reading->isAllDue) = true;
        else
            co_await readAgain(ref, reading, changed->second);
        if (ref.isCurrent()) reading->revision = next;
    }
}

// Reads again what anybody has moved: the journal tells how many pieces the last movements have left.
Task<void> readMoved(Ref ref, Reading reading) {
    const auto latest = co_await ApiClient{ref}.outsideShopData().get<PageModel<MouvementStockModel>>(
        QString{"/stocks/%1/mouvements"}.arg(reading->stock.depot), {{"page", 1}});
    std::vector<ProduitModel> moved;
    std::set<qint64> seen;
    qint64 last = reading->latestMovement;
    for (const MouvementStockModel& movement : latest.elements) {
        last = std::max(last, movement.id);
        if (movement.id <= reading->latestMovement || !movement.produit) continue;
        const qint64 product = movement.produit->id;
        if (seen.insert(product).second && movement.quantiteApres != reading->piecesOf(product))
            moved.push_back(*movement.produit);
    }
    const bool isAllTold = reading->latestMovement == 0 || latest.dernierePage < 2 || latest.isEmpty() ||
                           latest.elements.back().id <= reading->latestMovement;
    if (isAllTold) co_await readAgain(ref, reading, std::move(moved));
    if (!ref.isCurrent()) co_return;
    reading->isAllDue |= !isAllTold;
    reading->isJournalDue = false;
    reading->latestMovement = last;
}

// Changes made meanwhile are read again between the pages: a long reading is neither begun anew nor wrong at its end.
Task<void> readAll(Ref ref, Reading reading) {
    const double begun = uptime();
    reading->isAllDue = false;
    auto isUnfinished = qScopeGuard([&reading] { reading->isAllDue = true; });
    StockToSell& stock = reading->stock;
    QHash<qint64, int> places;  // by product, as they are listed now
    Articles page{.pageCourante = 0};
    for (qint64 number = 1; number == 1 || number <= std::min(mostPagesSold, page.dernierePage); ++number) {
        page =
            co_await fetchArticles(ApiClient{ref}, {.depot = QString{"/stocks/%1"}.arg(stock.depot), .page = number});
        // Without a line the cache answers, and what is in hand is newer.
        if (!ref.isCurrent() || (reading->allReadAt && ref.read(offlineStateProvider).isOffline)) co_return;
        if (!reading->allReadAt) stock.hasMore = number < page.dernierePage;
        stock.references = page.total;
        update(stock, page.elements);
        for (const ArticleStockModel& article : page.elements) places.insert(article.produitId, int(places.size()));
        publish(ref, *reading);
        co_await readChanged(ref, reading);
    }
    if (!ref.isCurrent()) co_return;
    const auto placeOf = [&places](const auto& each) { return places.value(each->article.produitId, -1); };
    std::erase_if(stock.all, [&placeOf](const auto& each) { return placeOf(each) < 0; });
    std::ranges::stable_sort(stock.all, {}, placeOf);
    stock.prices.removeIf([&places](const auto& each) { return !places.contains(each.key()); });
    stock.hasMore = page.dernierePage > mostPagesSold;
    reading->allReadAt = begun;
    reading->allReadFor = uptime() - begun;
    // Articles that came without a line are as old as the cache, and have to be read again once the line is back.
    if (!ref.read(offlineStateProvider).isOffline) isUnfinished.dismiss();
    publish(ref, *reading);
}

}  // namespace

const Provider<StockToSell> stockInHandProvider{[](Ref& ref) {
    ref.markRevision();
    ref.watch(apiClientProvider);
    return StockToSell{};
}};

const Loader<StockToSell> stockToSellProvider{[](Ref ref) -> Task<StockToSell> {
    ref.watch(apiClientProvider);
    const Reading reading = ref.watch(stockReadingProvider);
    // Only afterwards does a change begin another loading.
    const auto follow = qScopeGuard([&ref] { ref.watch(goodsRevisionProvider), ref.watch(selectedStockProvider); });
    if (ref.read(selectedStockProvider).hasFailed()) ref.invalidate(selectedStockProvider);
    const std::optional<StockModel> depot = co_await ref.load(selectedStockProvider);
    if (!depot) co_return StockToSell{};
    if (depot->id != reading->stock.depot) *reading = {.stock = {.depot = depot->id}, .revision = reading->revision};

    const auto& session = ref.read(sessionProvider).session;
    reading->knowsMovements = session && session->hasModuleAccess("stock");
    reading->isJournalDue |= reading->revision == ref.read(goodsRevisionProvider);  // others may have sold
    co_await readChanged(ref, reading);
    const bool isAllRead = reading->isOld();
    if (isAllRead) {
        co_await readAll(ref, reading);
    } else if (reading->knowsMovements && reading->isJournalDue) {
        try {
            co_await readMoved(ref, reading);
        } catch (const std::exception&) {
            // The stock in hand is good to sell from, and the journal is asked again soon.
        }
    }
    // A long reading is believed for long. So changes made meanwhile are looked for at once.
    const bool isBehind = isAllRead || reading->isAllDue || reading->revision < ref.read(goodsRevisionProvider);
    if (isBehind && ref.isCurrent() && !ref.read(offlineStateProvider).isOffline) ref.invalidate(stockToSellProvider);
    co_return reading->stock;
}};

void noteChanged(const Providers& providers, std::vector<ProduitModel> goods) {
    providers.read(stockReadingProvider)->changed.emplace(providers.read(goodsRevisionProvider), std::move(goods));
}

// Compares the articles themselves. Stock that was loaded again without any change then leaves the screens as they are.
bool StockToSell::operator==(const StockToSell& other) const {
    const auto isSame = [](const auto& a, const auto& b) { return a == b || *a == *b; };
    return depot == other.depot && references == other.references && hasMore == other.hasMore &&
           prices == other.prices && std::ranges::equal(all, other.all, isSame) &&
           std::ranges::equal(articles, other.articles, isSame);
}

SellableArticles articlesMatching(const QString& search, std::optional<Rayon> kind, const SellableArticles& articles) {
    const QString wanted = searchForm(search);
    SellableArticles found;
    std::ranges::copy_if(articles, std::back_inserter(found), [&](const auto& article) {
        return (!kind || article->kind == kind) && article->searchText.contains(wanted);
    });
    return found;
}

std::map<Rayon, int> countByKind(const SellableArticles& articles) {
    std::map<Rayon, int> counts;
    for (const auto& article : articles) ++counts[article->kind];
    return counts;
}

// --- Beyond the stock in hand

const Provider<UsualPrices> foundPricesProvider{nothingChosen<UsualPrices>};

const Loader<SellableArticles, QString> articlesFoundProvider{[](Ref ref, QString search) -> Task<SellableArticles> {
    StockToSell found;
    update(found, (co_await watchArticles(ref, {.search = search}, search)).elements);
    UsualPrices prices = ref.read(foundPricesProvider);
    prices.insert(found.prices);
    ref.set(foundPricesProvider, std::move(prices));
    co_return inStock(found.all);
}};

UsualPrices usualPrices(const Providers& providers) {
    UsualPrices prices = providers.read(foundPricesProvider);
    prices.insert(providers.read(stockInHandProvider).prices);
    return prices;
}

// --- As the stock screens show it

const Provider<StockFilters> stockFiltersProvider{nothingChosen<StockFilters>};
const Provider<bool> showsMovementsProvider{nothingChosen<bool>};

void showStockOf(const Providers& providers, std::optional<Rayon> kind) {
    providers.set(stockFiltersProvider, {});
    providers.set(shownStockKindProvider, kind);
    providers.set(showsMovementsProvider, false);
}

namespace {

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
    if (shown.size() == loaded.elements.size()) totals.references = loaded.total;
    if (isGrowing(loaded)) return totals;
    double units = 0, valueAtCost = 0, belowThreshold = 0;
    for (const ArticleStockModel& article : shown) {
        units += article.quantite;
        valueAtCost += double(article.quantite) * double(article.coutMoyen);
        belowThreshold += article.isBelowThreshold();
    }
    return {units, valueAtCost, belowThreshold, totals.references.value_or(shown.size()), totals.isTruncated};
}

Rayon kindOf(const ArticleStockModel& article) { return kindOf(article.produit.value_or(ProduitModel{})); }

ArticlesQuery queryFor(const StockFilters& filters) {
    const QString search = filters.search.trimmed();
    return {.search = search.size() < 2 ? QString{} : search, .isBelowThreshold = filters.state == FiltreStock::seuil};
}

// The stock to sell from, which follows what moves: each page that comes makes the watcher load again.
Task<StockToSell> watchStock(Ref ref) {
    const QString depot = co_await depotPath(ref);
    if (depot.isEmpty()) co_return StockToSell{};
    const auto& reading = ref.watch(stockToSellProvider);
    const StockToSell& here = ref.watch(stockInHandProvider);
    const bool isOfDepot = depot == QString{"/stocks/%1"}.arg(here.depot);
    if (isOfDepot && !reading.hasFailed() && !reading.oldSince) co_return here;
    co_return co_await ref.load(stockToSellProvider);
}

Articles firstOf(const StockToSell& stock) {
    const qint64 total = stock.hasMore ? stock.references : std::ssize(stock.all);
    Articles first{.dernierePage = (total + pageSize - 1) / pageSize, .total = total};
    for (const auto& known : stock.all | std::views::take(mostPagesShown * pageSize))
        first.elements.push_back(known->article);
    first.pageCourante = stock.hasMore ? std::ssize(first.elements) / pageSize : first.dernierePage;
    return first;
}

// Where the service doesn't answer, a search goes through what is here.
Task<Articles> findArticles(Ref ref, ArticlesQuery wanted) {
    if (wanted == ArticlesQuery{}) co_return firstOf(co_await watchStock(ref));
    try {
        co_return co_await watchArticles(ref, wanted);
    } catch (const ApiException&) {
    }
    Articles here = firstOf(co_await watchStock(ref));
    std::erase_if(here.elements, [&wanted, text = searchForm(wanted.search)](const ArticleStockModel& article) {
        return !searchForm(stockArticleLabel(article)).contains(text) ||
               (wanted.isBelowThreshold && !article.isBelowThreshold());
    });
    here.total = std::ssize(here.elements);
    co_return here;
}

}  // namespace

const Loader<ShownStock> shownStockProvider{[](Ref ref) -> Task<ShownStock> {
    const StockFilters filters = ref.watch(stockFiltersProvider);
    const std::optional<Rayon> kind = ref.watch(shownStockKindProvider);
    const Articles loaded = co_await findArticles(ref, queryFor(filters));

    const std::optional<StockModel> depot = co_await ref.watchLoaded(selectedStockProvider);
    ShownStock stock{.depot = depot ? depot->id : 0};
    for (const ArticleStockModel& article : loaded.elements) {
        const bool isOfBrand =
            article.produit && article.produit->marque && article.produit->marque->id == filters.brandId.value_or(0);
        if ((filters.state != FiltreStock::rupture || article.quantite <= 0) && (!filters.brandId || isOfBrand) &&
            (!kind || kindOf(article) == kind))
            stock.articles.push_back(article);
    }
    stock.totals = totalsOf(stock.articles, loaded);
    if (stock.isGrowing()) co_return stock;
    stock.brands = brandsOf(loaded.elements);
    for (const ArticleStockModel& article : loaded.elements) stock.unitsByKind[kindOf(article)] += article.quantite;
    co_return stock;
}};

void reloadShownStock(const Providers& providers) {
    providers.read(stockReadingProvider)->isAllDue = true;
    providers.invalidate(stocksProvider);
    providers.loadAgainWhatIsWatched();
}

const Loader<std::vector<ArticleStockModel>, Rayon> articlesOfKindProvider{
    [](Ref ref, Rayon kind) -> Task<std::vector<ArticleStockModel>> {
        std::vector<ArticleStockModel> articles;
        for (const auto& known : (co_await watchStock(ref)).all)
            if (known->kind == kind) articles.push_back(known->article);
        co_return articles;
    }};

QString otherDepot(const Context& page) {
    const auto& all = page.watch(stocksProvider);
    const auto& chosen = page.watch(selectedStockProvider);
    if (!all.hasData() || !chosen.hasData() || !*chosen) return {};
    const bool hasOwn = std::ranges::any_of(*all, &StockModel::parDefaut);
    const bool isOwn = hasOwn ? (*chosen)->parDefaut : (*chosen)->id == all->front().id;
    return isOwn ? QString{} : (*chosen)->nom;
}

QString depotNote(const Context& page) {
    const QString depot = otherDepot(page);
    return depot.isEmpty() ? QString{} : "Dépôt : " + depot;
}

// --- Movements

using Movements = PageModel<MouvementStockModel>;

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
        co_return (co_await fetchMovements(ref, {{"page", 1}, {"produit_id", product}})).elements;
    }};

const Loader<DetailArticleModel, qint64> articleDetailProvider{[](Ref ref, qint64 product) -> Task<DetailArticleModel> {
    const ApiClient client = watchGoods(ref);
    const QString depot = co_await depotPath(ref);
    if (depot.isEmpty()) throw ApiException{"Aucun dépôt n’est configuré."};
    co_return co_await client.get<DetailArticleModel>(depot + QString{"/articles/%1/appareils"}.arg(product));
}};

// Only the depot's list tells these facts. The product is found there by its name.
Task<std::optional<ArticleStockModel>> articleInDepot(Providers providers, qint64 depot, ProduitModel product) {
    const PageSource<ArticleStockModel> pages = [=](qint64 page) {
        return ApiClient{providers}.getFresh<Articles>(QString{"/stocks/%1/articles"}.arg(depot),
                                                       {{"page", page}, {"par_page", pageSize}, {"q", product.nom}});
    };
    const auto isMeant = [id = product.id](const ArticleStockModel& article) { return article.produitId == id; };
    co_return co_await findInPages<ArticleStockModel>(pages, isMeant);
}

const Loader<std::optional<ArticleStockModel>, qint64> stockArticleProvider{
    [](Ref ref, qint64 product) -> Task<std::optional<ArticleStockModel>> {
        watchGoods(ref);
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
