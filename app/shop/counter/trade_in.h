#pragma once

#include "app/records/sales.h"
#include "engine/tasks.h"

class Context;

// Phones that the client hands over as part of the payment.

Task<std::optional<TradeInDeal>> openTradeInEditor(Context from, qint64 total, std::optional<TradeInDeal> deal);

// After the sale: takes the phone into stock, at a price that the user gives. False when it is left out.
Task<bool> openTradeInStockEntry(Context from, TradeInPhone phone);
