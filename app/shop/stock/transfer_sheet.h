#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// Units that another of the user's shops gets. Nothing is sold.
struct TransferStart {
    qint64 stockId = 0, available = 0;
    ProduitModel product;
    std::vector<TransferDestination> destinations;
};
Task<void> openTransferSheet(Context from, TransferStart start);
