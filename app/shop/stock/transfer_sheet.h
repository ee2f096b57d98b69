#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// Sends units to another of the user's shops, without a sale.
struct TransferStart {
    qint64 stockId = 0, available = 0;
    ProduitModel product;
    std::vector<TransferDestination> destinations;
};
Task<void> openTransferSheet(Context from, TransferStart start);
