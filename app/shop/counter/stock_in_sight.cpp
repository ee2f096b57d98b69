/*
 * Holds the list of articles still under the user's pointer and adds what the service finds to
 * what is in hand. matching() goes through articles(), which decides whether the shown order is
 * kept or taken anew; both may start a timer that calls rebuild_, so the owner must build again
 * and ask again.
 */
#include "app/shop/counter/stock_in_sight.h"

#include "engine/views/stage.h"

static bool isPointedAt(const Context& list) {
    return list.bounds().contains(list.part()->stage().mapFromGlobal(QCursor::pos()));
}

const SellableArticles& StockInSight::articles(Context& list) {
    const StockToSell& stock = list.watch(stockInHandProvider);
    const bool isSameDepot = std::exchange(depot_, stock.depot) == stock.depot;
    ordering_.stop();
    if (shown_ == stock.articles) return shown_;
    // The stock's own order is taken when nothing can slip away under the pointer: another depot,
    // an empty list, or a pointer elsewhere.
    if (!isSameDepot || shown_.empty() || !isPointedAt(list)) return shown_ = stock.articles;
    keepPlaces(stock);
    // Looks each second whether the pointer has left. The rebuild then comes back here, stops the
    // timer and takes the stock's order.
    ordering_ = every(1s, [this, list] {
        if (!isPointedAt(list)) rebuild_();
    });
    return shown_;
}

void StockInSight::keepPlaces(const StockToSell& stock) {
    QHash<qint64, std::shared_ptr<const SellableArticle>> now;  // by product
    for (const auto& each : stock.all) now.insert(each->article.produitId, each);
    // take() removes what is already shown, so only new articles remain in the map for the second
    // loop. A shown article that is gone from stock.all keeps its last state.
    for (auto& each : shown_)
        if (const auto known = now.take(each->article.produitId)) each = known;
    for (const auto& each : stock.articles)
        if (now.contains(each->article.produitId)) shown_.push_back(each);
}

SellableArticles StockInSight::matching(Context& list, const QString& search, std::optional<Rayon> kind) {
    if (std::exchange(search_, search) != search) shown_.clear();  // others are in sight then
    SellableArticles found = articlesMatching(search, kind, articles(list));
    const StockToSell& stock = list.watch(stockInHandProvider);
    const auto& whole = list.watch(stockToSellProvider);
    const QString wanted = search.trimmed();
    if (wanted.size() < 2 || (whole.hasData() && !stock.hasMore)) {
        isSearching_ = found.empty() && whole.isLoading && !whole.hasData();
        return found;
    }
    // Each changed text starts the pause anew; the rebuild after 250 ms finds the same text and
    // goes on to ask the service.
    if (std::exchange(typed_, wanted) != wanted) typing_ = after(250ms, rebuild_);
    if (typing_.isRunning()) return found;
    const auto& further = list.watch(articlesFoundProvider, wanted);
    isSearching_ = further.isLoading && !further.hasData();
    if (!further.hasData()) return found;
    // Products with a price in the stock in hand are left out, as the local search has already
    // judged them.
    for (const auto& each : *further)
        if (!stock.prices.contains(each->article.produitId) && (!kind || each->kind == kind)) found.push_back(each);
    return found;
}
