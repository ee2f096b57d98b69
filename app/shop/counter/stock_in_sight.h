#pragma once

#include "app/shop/services/stock.h"
#include "engine/views/view.h"

// The stock to sell from, as a list shows it. Articles keep their places while the pointer is on the list: new ones
// come after them, and sold ones stay. Once the pointer is elsewhere, all is in order again.
class StockInSight {
public:
    explicit StockInSight(std::function<void()> rebuild) : rebuild_{std::move(rebuild)} {}
    const SellableArticles& articles(Context& list);

    // The articles that match. Where the stock isn't all in hand, the service is asked as well, after a pause in the
    // typing.
    SellableArticles matching(Context& list, const QString& search, std::optional<Rayon> kind = {});
    bool isSearching() const { return isSearching_; }

private:
    void keepPlaces(const StockToSell& stock);

    const std::function<void()> rebuild_;
    SellableArticles shown_;
    qint64 depot_ = 0;
    QString search_, typed_;
    bool isSearching_ = false;
    Timer ordering_, typing_;
};
