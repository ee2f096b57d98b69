#include "app/shop/counter/stock_in_sight.h"

#include "engine/views/stage.h"

SellableArticles StockInSight::articles(Context& list) {
    const SellableArticles& articles = list.watch(stockInHandProvider).articles;
    if (list.watch(stockToSellProvider).hasData()) return inOrder(list, articles);
    order_.clear();
    for (const auto& each : articles) order_.insert(each->article.produitId, int(order_.size()));
    return articles;
}

SellableArticles StockInSight::matching(Context& list, const QString& search, std::optional<Rayon> kind) {
    SellableArticles found = articlesMatching(search, kind, articles(list));
    const StockToSell& stock = list.watch(stockInHandProvider);
    const bool isAllHere = list.watch(stockToSellProvider).hasData() && !stock.hasMore;
    const QString wanted = search.trimmed();
    isSearching_ = !isAllHere && wanted.size() > 1;
    if (!isSearching_) return found;
    if (std::exchange(typed_, wanted) != wanted) typing_ = after(250ms, rebuild_);
    if (typing_.isRunning()) return found;
    const auto& further = list.watch(articlesFoundProvider, wanted);
    isSearching_ = further.isLoading && !further.hasData();
    if (!further.hasData()) return found;
    for (const auto& each : *further)
        if (!stock.prices.contains(each->article.produitId) && (!kind || each->kind == kind)) found.push_back(each);
    return found;
}

SellableArticles StockInSight::inOrder(const Context& list, const SellableArticles& articles) {
    if (order_.isEmpty()) return articles;
    SellableArticles asTheyCame = articles;
    const int last = int(order_.size());
    std::ranges::stable_sort(asTheyCame, {},
                             [&](const auto& each) { return order_.value(each->article.produitId, last); });
    const QPoint pointer = list.part()->stage().mapFromGlobal(QCursor::pos());
    const bool canMove = asTheyCame == articles || !list.bounds().contains(pointer);
    if (canMove) return order_.clear(), articles;
    ordering_ = after(1s, rebuild_);
    return asTheyCame;
}
