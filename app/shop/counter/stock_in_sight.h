#pragma once

#include "app/shop/services/stock.h"
#include "engine/views/view.h"

// The stock to sell from, as a list shows it. While it is loaded for the first time, articles stay where they are and
// others come after them. They are sorted once the pointer is elsewhere.
class StockInSight {
public:
    explicit StockInSight(std::function<void()> rebuild) : rebuild_{std::move(rebuild)} {}
    SellableArticles articles(Context& list);

    // The articles that match. Where the stock isn't all in hand, the service is asked as well, after a pause in the
    // typing.
    SellableArticles matching(Context& list, const QString& search, std::optional<Rayon> kind = {});
    bool isSearching() const { return isSearching_; }

private:
    SellableArticles inOrder(const Context& list, const SellableArticles& articles);

    const std::function<void()> rebuild_;
    QHash<qint64, int> order_;  // by product, as they came
    QString typed_;
    bool isSearching_ = false;
    Timer ordering_, typing_;
};
