#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// What the stock knows, beside a sale's lines.

// Models in stock, to put into the sale.
struct InStockModelPanel {
    std::function<void(const ArticleStockModel& article)> onPick;
    class State;
    static OpenedPart open();
};
