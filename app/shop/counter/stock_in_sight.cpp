#include "app/shop/counter/stock_in_sight.h"

#include "engine/views/stage.h"

SellableArticles StockInSight::articles(Context& list) {
    const auto& stock = list.watch(stockToSellProvider);
    if (stock.hasData()) return inOrder(list, stock->articles);
    const SellableArticles& arrived = list.watch(arrivedStockProvider).articles;
    places_.clear();
    for (const auto& each : arrived) places_.insert(each->article.produitId, int(places_.size()));
    return arrived;
}

QString StockInSight::otherDepot(const Context& list) {
    const auto& all = list.watch(stocksProvider);
    const auto& chosen = list.watch(selectedStockProvider);
    if (!all.hasData() || !chosen.hasData() || !*chosen) return {};
    const bool hasOwn = std::ranges::any_of(*all, &StockModel::parDefaut);
    const bool isOwn = hasOwn ? (*chosen)->parDefaut : (*chosen)->id == all->front().id;
    return isOwn ? QString{} : (*chosen)->nom;
}

SellableArticles StockInSight::inOrder(const Context& list, const SellableArticles& articles) {
    if (places_.isEmpty()) return articles;
    SellableArticles asTheyCame = articles;
    const int last = int(places_.size());
    std::ranges::stable_sort(asTheyCame, {},
                             [&](const auto& each) { return places_.value(each->article.produitId, last); });
    const QPoint pointer = list.part()->stage().mapFromGlobal(QCursor::pos());
    const bool canMove = asTheyCame == articles || !list.bounds().contains(pointer);
    if (canMove) return places_.clear(), articles;
    ordering_ = after(1s, rebuild_);
    return asTheyCame;
}
