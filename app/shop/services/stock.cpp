#include "app/shop/services/stock.h"

#include "app/core/offline_cache.h"
#include "app/core/paged_list.h"
#include "app/kit/text_format.h"

namespace {

constexpr qint64 pageSize = 100;
constexpr qint64 mostPagesShown = 10, mostPagesSold = 50;

}  // namespace

// --- Depots

const Loader<std::vector<StockModel>> stocksProvider{
    [](Ref ref) { return ref.watch(apiClientProvider).get<std::vector<StockModel>>("/stocks"); }};

const Provider<std::optional<qint64>> selectedStockIdProvider{nothingChosen<std::optional<qint64>>};

const Loader<std::optional<StockModel>> selectedStockProvider{[](Ref ref) -> Task<std::optional<StockModel>> {
    const auto selected = ref.watch(selectedStockIdProvider);
    const std::vector<StockModel> stocks = co_await ref.watchLoaded(stocksProvider);
    const auto firstWhere = [&stocks](auto isMeant) { return std::ranges::find_if(stocks, isMeant); };
    auto found = firstWhere([&](const StockModel& stock) { return stock.id == selected; });
    if (found == stocks.end()) found = firstWhere([](const StockModel& stock) { return stock.parDefaut; });
    if (found == stocks.end()) found = stocks.begin();
    co_return found == stocks.end() ? std::nullopt : std::optional{*found};
}};

namespace {

// The service's path to the current depot. It is empty in a shop without a depot.
Task<QString> depotPath(Ref ref) {
    const std::optional<StockModel> stock = co_await ref.watchLoaded(selectedStockProvider);
    co_return stock ? QString{"/stocks/%1"}.arg(stock->id) : QString{};
}

}  // namespace

// --- References

namespace {

using Articles = PageModel<ArticleStockModel>;

struct ArticlesQuery {
    QString search;
    bool isBelowThreshold = false;
    bool operator==(const ArticlesQuery&) const = default;
};

void showArrived(const Ref& ref, const std::vector<ArticleStockModel>& articles);

Task<Articles> fetchArticlesPage(Ref ref, QString depot, ArticlesQuery wanted, qint64 page) {
    if (!ref.isCurrent()) co_return Articles{};  // nobody waits for the other pages any more
    Json query = {{"page", page}, {"par_page", pageSize}, {"q", wanted.search}};
    if (wanted.isBelowThreshold) query["alerte"] = true;
    const Articles articles = co_await ApiClient{ref}.get<Articles>(depot + "/articles", query);
    if (wanted == ArticlesQuery{}) showArrived(ref, articles.elements);
    co_return articles;
}

// Loads the articles of the current depot that follow the known ones.
Task<Articles> fetchArticles(Ref ref, ArticlesQuery wanted, qint64 lastPage, Articles known) {
    const QString depot = co_await depotPath(ref);
    if (depot.isEmpty()) co_return Articles{};
    const PageSource<ArticleStockModel> pages = [=](qint64 page) {
        return fetchArticlesPage(ref, depot, wanted, page);
    };
    co_return co_await allPages<ArticleStockModel>(pages, lastPage, std::move(known));
}

const Loader<Articles, ArticlesQuery> articlesProvider{[](Ref ref, ArticlesQuery wanted) {
    watchShopData(ref);
    return fetchArticles(ref, wanted, mostPagesShown, {.pageCourante = 0});
}};

// --- To sell from

std::shared_ptr<const SellableArticle> sellable(const ArticleStockModel& article) {
    const ProduitModel& product = *article.produit;
    const QString label = formatProductLabel(product);
    const QString brand = product.marque ? product.marque->nom : QString{};
    return std::make_shared<const SellableArticle>(
        SellableArticle{article, label, searchForm(label) + '\n' + searchForm(brand), kindOf(product)});
}

void add(StockToSell& stock, const ArticleStockModel& article) {
    if (!stock.prices.contains(article.produitId)) stock.prices[article.produitId] = article.usualPrice().value_or(0);
    if (article.produit && article.available() > 0) stock.articles.push_back(sellable(article));
}

void sort(StockToSell& stock) { std::ranges::stable_sort(stock.articles, {}, &SellableArticle::searchText); }

StockToSell toSellFrom(const std::vector<ArticleStockModel>& articles) {
    StockToSell stock;
    for (const ArticleStockModel& article : articles) add(stock, article);
    sort(stock);
    return stock;
}

// The loading may have begun again after a sale: what has arrived before keeps its place, unless it is sold out.
void showArrived(const Ref& ref, const std::vector<ArticleStockModel>& articles) {
    const auto* stock = ref.known(stockToSellProvider);
    if (!stock || stock->hasData() || !ref.isCurrent()) return;
    StockToSell all = ref.read(arrivedStockProvider);
    const StockToSell more = toSellFrom(articles);
    std::map<qint64, std::shared_ptr<const SellableArticle>> now;  // by product; none for what is sold out
    for (const ArticleStockModel& article : articles) now[article.produitId];
    for (const auto& each : more.articles) now[each->article.produitId] = each;
    for (auto& known : all.articles)
        if (const auto news = now.extract(known->article.produitId)) known = news.mapped();
    std::erase(all.articles, nullptr);
    for (const auto& each : more.articles)
        if (now.erase(each->article.produitId)) all.articles.push_back(each);
    all.prices.insert(more.prices);
    ref.set(arrivedStockProvider, std::move(all));
}

// The goods of each sale, by the revision of the shop's data that it led to. After a sale only these goods are loaded
// again, and the rest of the stock stays as it was.
struct SoldGoods {
    std::map<int, std::map<qint64, ProduitModel>> byRevision;
    int revisionRead = -1;
    double allReadAt = 0, allReadFor = 0;

    // The goods that were sold since the stock was loaded. Gives nothing when anything else has changed, or after a
    // while, since others sell and buy, too. Everything is loaded again then.
    std::map<qint64, ProduitModel> until(int revision) const {
        constexpr Millis longAgo = 10min;
        std::map<qint64, ProduitModel> goods;
        if (uptime() - allReadAt > double(longAgo.count())) return goods;
        for (int each = revisionRead + 1; each <= revision; ++each) {
            const auto sold = byRevision.find(each);
            if (sold == byRevision.end()) return {};
            goods.insert(sold->second.begin(), sold->second.end());
        }
        return goods;
    }

    // True when the stock was loaded a moment ago. The moment is longer when loading takes long.
    bool isYoung(int revision) const {
        return revisionRead == revision && uptime() - allReadAt < std::max(2'000.0, 10 * allReadFor);
    }
};
const Provider<std::shared_ptr<SoldGoods>> soldGoodsProvider{[](Ref& ref) {
    ref.watch(selectedStockIdProvider);
    return std::make_shared<SoldGoods>();
}};

Task<StockToSell> readAgain(Ref ref, StockToSell stock, std::map<qint64, ProduitModel> goods) {
    const std::optional<StockModel> depot = co_await ref.watchLoaded(selectedStockProvider);
    for (const auto& [id, product] : goods) {
        if (!depot || !ref.isCurrent()) break;
        const std::optional<ArticleStockModel> now = co_await articleInDepot(ref, depot->id, product);
        std::erase_if(stock.articles, [id = id](const auto& known) { return known->article.produitId == id; });
        if (now) stock.prices.remove(id), add(stock, *now);
    }
    sort(stock);
    co_return stock;
}

Task<StockToSell> readAll(Ref ref) {
    const Articles shown = co_await ref.watchLoaded(articlesProvider, ArticlesQuery{});
    showArrived(ref, shown.elements);
    Articles all = co_await fetchArticles(ref, {}, mostPagesSold, shown);
    co_return co_await offLoop<StockToSell>([all = std::move(all)] { return toSellFrom(all.elements); });
}

}  // namespace

const Provider<StockToSell> arrivedStockProvider{[](Ref& ref) {
    ref.watch(selectedStockIdProvider);
    return nothingChosen<StockToSell>(ref);
}};

const Loader<StockToSell> stockToSellProvider{[](Ref ref) -> Task<StockToSell> {
    ref.watch(apiClientProvider);
    const auto sold = ref.watch(soldGoodsProvider);
    const int revision = ref.watch(shopDataRevisionProvider);
    const auto* known = ref.known(stockToSellProvider);
    const std::shared_ptr<const StockToSell> last = known ? known->data : nullptr;
    const std::map<qint64, ProduitModel> goods = sold->until(revision);
    const bool isAlmostKnown = last && !goods.empty();
    const double begun = uptime();
    if (last && sold->isYoung(revision)) co_return *last;
    StockToSell stock = co_await (isAlmostKnown ? readAgain(ref, *last, goods) : readAll(ref));
    if (ref.isCurrent()) {
        if (last) ref.set(arrivedStockProvider, {});  // nobody looks at it any more
        sold->revisionRead = revision;
        // Without a line the stock is as old as the cache, and has to be loaded again once the line is back.
        const bool isOfNow = !ref.read(isMissingAnswersProvider);
        if (!isAlmostKnown) sold->allReadAt = begun, sold->allReadFor = isOfNow ? uptime() - begun : 0;
    }
    co_return stock;
}};

void noteSold(const Providers& providers, const std::vector<ArticleVente>& articles) {
    std::map<qint64, ProduitModel> goods;
    for (const ArticleVente& article : articles) {
        if (!article.produit) return;
        goods[article.produit->id] = *article.produit;
    }
    providers.read(soldGoodsProvider)->byRevision[providers.read(shopDataRevisionProvider)] = goods;
}

// Compares the articles themselves. Stock that was loaded again without any change then leaves the screens as they are.
bool StockToSell::operator==(const StockToSell& other) const {
    const auto isSame = [](const auto& a, const auto& b) { return *a == *b; };
    return prices == other.prices && std::ranges::equal(articles, other.articles, isSame);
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

UsualPrices usualPrices(const Providers& providers) {
    const auto& stock = providers.read(stockToSellProvider);
    return stock.hasData() ? stock->prices : providers.read(arrivedStockProvider).prices;
}

// --- As the stock screens show it

const Provider<StockFilters> stockFiltersProvider{nothingChosen<StockFilters>};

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

StockTotals totalsOf(const std::vector<ArticleStockModel>& shown, const Articles& loaded) {
    StockTotals totals{.references = double(shown.size() == loaded.elements.size() ? loaded.total : shown.size()),
                       .isTruncated = loaded.pageCourante < loaded.dernierePage};
    for (const ArticleStockModel& article : shown) {
        totals.units += article.quantite;
        totals.valueAtCost += double(article.quantite) * double(article.coutMoyen);
        totals.belowThreshold += article.isBelowThreshold();
    }
    return totals;
}

Rayon kindOf(const ArticleStockModel& article) { return kindOf(article.produit.value_or(ProduitModel{})); }

ArticlesQuery queryFor(const StockFilters& filters) {
    const QString search = filters.search.trimmed();
    return {search.size() < 2 ? QString{} : search, filters.state == FiltreStock::seuil};
}

}  // namespace

const Loader<ShownStock> shownStockProvider{[](Ref ref) -> Task<ShownStock> {
    const StockFilters filters = ref.watch(stockFiltersProvider);
    const std::optional<Rayon> kind = ref.watch(shownStockKindProvider);
    const Articles loaded = co_await ref.watchLoaded(articlesProvider, queryFor(filters));

    ShownStock stock{.brands = brandsOf(loaded.elements)};
    for (const ArticleStockModel& article : loaded.elements) {
        stock.unitsByKind[kindOf(article)] += article.quantite;
        const bool isOfBrand =
            article.produit && article.produit->marque && article.produit->marque->id == filters.brandId.value_or(0);
        if ((filters.state != FiltreStock::rupture || article.quantite <= 0) && (!filters.brandId || isOfBrand) &&
            (!kind || kindOf(article) == kind))
            stock.articles.push_back(article);
    }
    stock.totals = totalsOf(stock.articles, loaded);
    co_return stock;
}};

void reloadShownStock(const Providers& providers) {
    providers.invalidate(stocksProvider);
    providers.invalidate(articlesProvider, queryFor(providers.read(stockFiltersProvider)));
}

const Loader<std::vector<ArticleStockModel>, Rayon> articlesOfKindProvider{
    [](Ref ref, Rayon kind) -> Task<std::vector<ArticleStockModel>> {
        std::vector<ArticleStockModel> articles =
            (co_await ref.watchLoaded(articlesProvider, ArticlesQuery{})).elements;
        std::erase_if(articles, [kind](const ArticleStockModel& article) { return kindOf(article) != kind; });
        co_return articles;
    }};

// --- Movements

namespace {

using Movements = PageModel<MouvementStockModel>;

Task<Movements> fetchMovements(Ref ref, Json query) {
    const ApiClient client = watchShopData(ref);
    const QString depot = co_await depotPath(ref);
    if (depot.isEmpty()) co_return Movements{};
    co_return co_await client.get<Movements>(depot + "/mouvements", query);
}

}  // namespace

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
    const ApiClient client = watchShopData(ref);
    const QString depot = co_await depotPath(ref);
    if (depot.isEmpty()) throw ApiException{"Aucun dépôt n’est configuré."};
    co_return co_await client.get<DetailArticleModel>(depot + QString{"/articles/%1/appareils"}.arg(product));
}};

// Only the depot's list tells these facts. The product is found there by its name.
Task<std::optional<ArticleStockModel>> articleInDepot(Providers providers, qint64 depot, ProduitModel product) {
    const PageSource<ArticleStockModel> pages = [=](qint64 page) {
        return ApiClient{providers}.get<Articles>(QString{"/stocks/%1/articles"}.arg(depot),
                                                  {{"page", page}, {"par_page", pageSize}, {"q", product.nom}});
    };
    const auto isMeant = [id = product.id](const ArticleStockModel& article) { return article.produitId == id; };
    co_return co_await findInPages<ArticleStockModel>(pages, isMeant);
}

const Loader<std::optional<ArticleStockModel>, qint64> stockArticleProvider{
    [](Ref ref, qint64 product) -> Task<std::optional<ArticleStockModel>> {
        watchShopData(ref);
        const DetailArticleModel detail = co_await ref.watchLoaded(articleDetailProvider, product);
        const std::optional<StockModel> depot = co_await ref.watchLoaded(selectedStockProvider);
        std::optional<ArticleStockModel> article;
        if (depot) article = co_await articleInDepot(ref, depot->id, detail.produit);
        if (article) article->produit = detail.produit;
        co_return article;
    }};

const Loader<std::vector<ArticleStockModel>> stockAlertsProvider{[](Ref ref) -> Task<std::vector<ArticleStockModel>> {
    co_return (co_await watchShopData(ref).get<Articles>("/stocks/alertes")).elements;
}};

const Loader<std::vector<TransferDestination>> transferDestinationsProvider{
    [](Ref ref) { return ref.watch(apiClientProvider).get<std::vector<TransferDestination>>("/stocks/destinations"); }};
