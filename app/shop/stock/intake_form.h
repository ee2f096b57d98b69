#pragma once

#include "app/records/enumerations.h"
#include "app/records/stock.h"
#include "engine/tasks.h"

class Context;

// Goods that come in, go out or are counted, device by device where they have numbers. Gives true when the stock has
// changed, or will as soon as there is a connection.
struct IntakeStart {
    SensMouvement kind = SensMouvement::entrer;
    qint64 stockId = 0;
    std::optional<ProduitModel> product = {};
};
Task<bool> openStockIntakeForm(Context from, IntakeStart start);

// Articles without numbers, of one kind.
Task<bool> openArticleEntryForm(Context from, qint64 stockId, Rayon kind);

// A model and how many of it, for whoever sells at the counter: the numbers are typed at the sale.
Task<bool> openNewStockForm(Context from);
