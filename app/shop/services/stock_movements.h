#pragma once

#include "app/core/write_once.h"
#include "app/records/sales.h"

// Goods that come in, go out or are counted. Never recorded twice: one whose answer was lost is looked for first.

struct NewMovement {
    SensMouvement kind = SensMouvement::entrer;
    qint64 stockId = 0;
    StockMovement movement;
    std::optional<DateTime> begun;  // when the form was opened
};
Task<void> recordStockMovement(Providers providers, NewMovement movement);
RecordWrite<MouvementStockModel> writeOf(const NewMovement& movement);

// The phone that a client gave in exchange, at the price it counts for in stock.
Task<void> stockInTradedPhone(Providers providers, TradeInPhone phone, qint64 price, std::optional<DateTime> begun);
// Back to that client: it leaves the stock.
Task<void> returnTradedPhone(Providers providers, qint64 product, QString number);

Task<QString> uploadStockPhoto(Providers providers, qint64 stock, FormPart photo);  // gives its path
