#pragma once

#include "app/records/sales.h"
#include "engine/views/view.h"

// Phones that the client hands over as part of the payment.

struct TradeInStart {
    qint64 total = 0;                        // of the sale
    std::optional<TradeInDeal> deal = {};    // what was agreed on
    bool isOpenAgain = false;                // for other goods
    QStringList numbersInSale = {};          // nobody gives in exchange what he buys
    std::optional<DateTime> corrected = {};  // the exchange of then, whose phone may have come into stock since
};
Task<std::optional<TradeInDeal>> openTradeInEditor(Context from, TradeInStart start);

// After the sale: takes the phone into stock, at a price that the user gives. False when it is left out. A seller
// without access to the stock is told to hand the phone on.
Task<bool> openTradeInStockEntry(Context from, TradeInPhone phone);

// After a correction without the exchange: takes the phone out again. The sale doesn't tell which one it was.
Task<void> openTradeInReturn(Context from);

bool entersStock(const Providers& providers);  // whether the user has access to the stock
