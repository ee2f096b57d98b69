#pragma once

#include "app/kit/form.h"
#include "app/records/stock.h"

// The actions on the stock, from any of its screens. Each tells how it ended; the lists follow by themselves.

// The depot that is looked at. Where there is none the user is told.
Task<std::optional<StockModel>> depotInUse(Context from);

// Of goods that come in it asks first which kind they are of, unless it is known.
Task<void> enterStock(Context from, std::optional<Rayon> kind = {});
Task<void> moveStock(Context from, SensMouvement way, std::optional<ProduitModel> product = {});

// Counting takes a while, and others sell meanwhile. Asks before the typed number replaces one that the user doesn't
// know: neither the first, nor one that was told since, nor their own.
Task<bool> mayReplaceCount(Context from, std::vector<qint64> known, qint64 now, FormNumber typed);

Task<void> changeThreshold(Context from, ArticleStockModel article);
Task<void> sellFromStock(Context from, ProduitModel product, std::vector<AppareilModel> devices);

Task<void> openStockReference(Context from, qint64 product);
