#pragma once

#include "app/records/stock.h"
#include "engine/tasks.h"

class Context;

// What can be done with the stock, from any of its screens. Each tells how it ended; the lists follow by themselves.

// The depot that is looked at. Where there is none the user is told.
Task<std::optional<StockModel>> depotInUse(Context from);

// Of goods that come in it asks first which kind they are of, unless it is known.
Task<void> enterStock(Context from, std::optional<Rayon> kind = {});
Task<void> moveStock(Context from, SensMouvement way, std::optional<ProduitModel> product = {});

Task<void> changeThreshold(Context from, ArticleStockModel article);
Task<void> sellFromStock(Context from, ProduitModel product, std::vector<AppareilModel> devices);

Task<void> openStockReference(Context from, qint64 product);
