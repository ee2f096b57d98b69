#include "app/shop/services/stock_reading.h"

#include <QScopeGuard>
#include <set>

#include "app/core/loading.h"
#include "app/core/session.h"
#include "app/kit/text_format.h"

namespace {

struct StockReading {
    StockToSell stock = {};
    bool isWhole = false;  // it was read to its end
    double goodUntil = 0;  // all is read again then: nothing else tells of what others have changed, such as prices
    qint64 latestMovement = 0;                              // up to which it has followed the journal of movements
    int revision = 0;                                       // and what the shop itself has changed
    std::map<int, std::vector<ProduitModel>> changed = {};  // by its revision

    const SellableArticle* find(qint64 product) const {
        const auto known =
            std::ranges::find(stock.all, product, [](const auto& each) { return each->article.produitId; });
        return known == stock.all.end() ? nullptr : known->get();
    }
    // So few single articles are read sooner than the whole stock.
    bool areFew(size_t articles) const { return articles <= std::max<size_t>(stock.all.size() / articlesInPage, 5); }
};
using Reading = std::shared_ptr<StockReading>;

struct Readings {
    std::map<qint64, Reading> byDepot = {};
    Reading latest = std::make_shared<StockReading>();
};
const Provider<std::shared_ptr<Readings>> readingsProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    return std::make_shared<Readings>();
}};

Reading readingOf(const Ref& ref, qint64 depot) {
    Readings& readings = *ref.read(readingsProvider);
    Reading& known = readings.byDepot[depot];
    if (!known)
        known = std::make_shared<StockReading>(
            StockReading{.stock = {.depot = depot}, .revision = ref.read(goodsRevisionProvider)});
    return readings.latest = known;
}

// Not everybody may open it.
bool mayReadJournal(const Providers& providers) {
    const auto& session = providers.read(sessionProvider).session;
    return session && session->hasModuleAccess("stock");
}

// Articles are sorted once all are there: until then they stay where they are, and others come after them.
void publish(const Ref& ref, StockReading& reading) {
    if (!ref.isCurrent()) return;
    StockToSell& stock = reading.stock;
    stock.articles = inStock(stock.all);
    if (reading.isWhole) std::ranges::stable_sort(stock.articles, {}, &SellableArticle::searchText);
    ref.set(stockInHandProvider, stock);
}

// False when these are better found in another way.
Task<bool> readAgain(Ref ref, Reading reading, std::vector<ProduitModel> goods) {
    StockToSell& stock = reading->stock;
    if (!reading->areFew(goods.size())) co_return false;
    for (ProduitModel product : goods) {
        const SellableArticle* known = reading->find(product.id);
        if (!known && stock.hasMore) continue;  // the service finds it, as it is then
        if (product.nom.isEmpty() && known) product = known->article.produit.value_or(product);
        if (product.nom.isEmpty()) co_return false;
        const auto now = co_await articleInDepot(ref, stock.depot, product);
        if (!ref.isCurrent()) co_return false;
        if (now)
            learn(stock, {*now});
        else
            std::erase_if(stock.all, [&product](const auto& each) { return each->article.produitId == product.id; });
        if (now && !known) std::ranges::rotate(stock.all, stock.all.end() - 1);  // new goods are seen first
        publish(ref, *reading);
    }
    co_return true;
}

// Reads again what the shop itself has changed. False when not all of it is known by name.
Task<bool> readChanged(Ref ref, Reading reading) {
    bool isAllRead = true;
    while (ref.isCurrent() && reading->revision < ref.read(goodsRevisionProvider)) {
        const auto goods = reading->changed.find(reading->revision + 1);
        isAllRead &= goods != reading->changed.end() && co_await readAgain(ref, reading, goods->second);
        if (ref.isCurrent()) reading->changed.erase(++reading->revision);
    }
    co_return isAllRead;
}

// Reads again what anybody has moved: the journal tells how many pieces the last movements have left.
Task<void> readMoved(Ref ref, Reading reading) {
    const qint64 known = reading->latestMovement;
    qint64 latest = known;
    std::vector<ProduitModel> moved;
    std::set<qint64> seen;
    bool isAllTold = false;
    for (qint64 number = 1; !isAllTold && reading->areFew(moved.size() + number); ++number) {
        const auto page = co_await ApiClient{ref}.outsideShopData().get<PageModel<MouvementStockModel>>(
            QString{"/stocks/%1/mouvements"}.arg(reading->stock.depot), {{"page", number}});
        for (const MouvementStockModel& movement : page.elements) {
            latest = std::max(latest, movement.id);
            if (movement.id <= known || !movement.produit || !seen.insert(movement.produit->id).second) continue;
            const SellableArticle* here = reading->find(movement.produit->id);
            if (movement.quantiteApres != (here ? here->article.quantite : 0)) moved.push_back(*movement.produit);
        }
        isAllTold = known == 0 || number >= page.dernierePage || page.isEmpty() || page.elements.back().id <= known;
    }
    const bool isAllRead = isAllTold && co_await readAgain(ref, reading, std::move(moved));
    if (!ref.isCurrent()) co_return;
    if (!isAllRead) reading->goodUntil = 0;
    reading->latestMovement = latest;
}

// Changes made meanwhile are read again between the pages: a long reading is neither begun anew nor wrong at its end.
Task<void> readAll(Ref ref, Reading reading) {
    constexpr qint64 mostPages = 50;
    const double begun = uptime();
    StockToSell& stock = reading->stock;
    const QString path = QString{"/stocks/%1/articles"}.arg(stock.depot);
    QHash<qint64, int> places;  // by product, as they are listed now
    PageModel<ArticleStockModel> page{.pageCourante = 0};
    for (qint64 number = 1; number == 1 || number <= std::min(mostPages, page.dernierePage); ++number) {
        page = co_await ApiClient{ref}.get<PageModel<ArticleStockModel>>(
            path, {{"page", number}, {"par_page", articlesInPage}});
        // Without a line the cache answers, and what is in hand is newer.
        if (!ref.isCurrent() || (reading->isWhole && ref.read(offlineStateProvider).isOffline)) co_return;
        if (!reading->isWhole) stock.hasMore = number < page.dernierePage;
        stock.references = page.total;
        learn(stock, page.elements);
        for (const ArticleStockModel& article : page.elements) places.insert(article.produitId, int(places.size()));
        publish(ref, *reading);
        co_await readChanged(ref, reading);
    }
    if (!ref.isCurrent()) co_return;
    const auto placeOf = [&places](const auto& each) { return places.value(each->article.produitId, -1); };
    std::erase_if(stock.all, [&placeOf](const auto& each) { return placeOf(each) < 0; });
    std::ranges::stable_sort(stock.all, {}, placeOf);
    stock.prices.removeIf([&places](const auto& each) { return !places.contains(each.key()); });
    stock.hasMore = page.dernierePage > mostPages;
    reading->isWhole = true;
    // Articles that came without a line are as old as the cache, and have to be read again once the line is back.
    constexpr double young = 30'000;
    const double timesItTook = mayReadJournal(ref) ? 50 : 10;
    if (!ref.read(offlineStateProvider).isOffline)
        reading->goodUntil = begun + std::max(young, timesItTook * (uptime() - begun));
    publish(ref, *reading);
}

std::shared_ptr<const SellableArticle> sellable(const ArticleStockModel& article) {
    const ProduitModel product = article.produit.value_or(ProduitModel{});
    const QString label = stockArticleLabel(article);
    const QString brand = product.marque ? product.marque->nom : QString{};
    return std::make_shared<const SellableArticle>(
        SellableArticle{article, label, searchForm(label) + '\n' + searchForm(brand), kindOf(product)});
}

}  // namespace

void learn(StockToSell& stock, const std::vector<ArticleStockModel>& articles) {
    std::map<qint64, std::shared_ptr<const SellableArticle>> now;  // by product
    for (const ArticleStockModel& article : articles) {
        qint64& price = stock.prices[article.produitId];
        if (article.produit) price = article.usualPrice().value_or(0);
        now[article.produitId] = sellable(article);
    }
    for (auto& known : stock.all) {
        const auto news = now.extract(known->article.produitId);
        if (news && *news.mapped() != *known) known = news.mapped();  // what is equal isn't built again
    }
    for (const ArticleStockModel& article : articles)
        if (const auto news = now.extract(article.produitId)) stock.all.push_back(news.mapped());
}

SellableArticles inStock(const SellableArticles& all) {
    SellableArticles articles;
    std::ranges::copy_if(all, std::back_inserter(articles),
                         [](const auto& each) { return each->article.produit && each->article.available() > 0; });
    return articles;
}

void readWholeStockAgain(const Providers& providers) { providers.read(readingsProvider)->latest->goodUntil = 0; }

const Provider<StockToSell> stockInHandProvider{[](Ref& ref) {
    ref.markRevision();
    ref.watch(apiClientProvider);
    ref.watch(selectedStockIdProvider);
    return StockToSell{};
}};

const Loader<StockToSell> stockToSellProvider{[](Ref ref) -> Task<StockToSell> {
    ref.watch(apiClientProvider);
    ref.watch(selectedStockIdProvider);
    // Only afterwards does a change begin another loading.
    const auto follow = qScopeGuard([&ref] { ref.watch(goodsRevisionProvider), ref.watch(selectedStockProvider); });
    if (ref.read(selectedStockProvider).hasFailed()) ref.invalidate(selectedStockProvider);
    const std::optional<StockModel> depot = co_await ref.load(selectedStockProvider);
    if (!depot || !ref.isCurrent()) co_return StockToSell{};
    const Reading reading = readingOf(ref, depot->id);
    if (reading->isWhole && ref.read(stockInHandProvider).depot != depot->id) publish(ref, *reading);

    const bool isForOthers = reading->revision == ref.read(goodsRevisionProvider);  // they may have sold
    const bool isAllKnown = co_await readChanged(ref, reading);
    if (!isAllKnown && !mayReadJournal(ref)) reading->goodUntil = 0;
    const bool isAllDue = uptime() >= reading->goodUntil;
    if (isAllDue) {
        co_await readAll(ref, reading);
    } else if (mayReadJournal(ref) && (isForOthers || !isAllKnown)) {
        try {
            co_await readMoved(ref, reading);
        } catch (const std::exception&) {
            // The stock in hand is good to sell from, and the journal is asked again soon.
        }
    }
    // A long reading is believed for long. So changes made meanwhile are looked for at once.
    const bool isBehind = isAllDue || reading->goodUntil == 0 || reading->revision < ref.read(goodsRevisionProvider);
    if (isBehind && ref.isCurrent() && !ref.read(offlineStateProvider).isOffline) ref.invalidate(stockToSellProvider);
    co_return reading->stock;
}};

void noteChanged(const Providers& providers, std::vector<ProduitModel> goods) {
    std::ranges::stable_sort(goods, {}, &ProduitModel::id);
    goods.erase(std::ranges::unique(goods, {}, &ProduitModel::id).begin(), goods.end());
    providers.read(readingsProvider)->latest->changed.emplace(providers.read(goodsRevisionProvider), std::move(goods));
}

// Compares the articles themselves. Stock that was loaded again without any change then leaves the screens as they are.
bool StockToSell::operator==(const StockToSell& other) const {
    const auto isSame = [](const auto& a, const auto& b) { return a == b || *a == *b; };
    return depot == other.depot && references == other.references && hasMore == other.hasMore &&
           prices == other.prices && std::ranges::equal(all, other.all, isSame) &&
           std::ranges::equal(articles, other.articles, isSame);
}
