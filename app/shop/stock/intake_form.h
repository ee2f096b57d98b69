#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// Goods that come in, go out or are counted, device by device where they have numbers. Gives true when all of it is
// recorded. Entries that have to wait for a connection are told by a notice.
struct IntakeStart {
    SensMouvement kind = SensMouvement::entrer;
    qint64 stockId = 0;
    std::optional<ProduitModel> product = {};
    std::optional<Rayon> goods = {};           // while no model is chosen
    QString number = {};                       // of the first device, when it is known already
    std::optional<qint64> purchasePrice = {};  // of each device
    QString supplier = {};
};
Task<bool> openStockIntakeForm(Context from, IntakeStart start);

// Articles without numbers, of one kind.
Task<bool> openArticleEntryForm(Context from, qint64 stockId, Rayon kind);
