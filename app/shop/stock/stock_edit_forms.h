#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// Changes of what lies in stock. Each gives the record as it is now, or says that it was changed.
Task<std::optional<AppareilModel>> openDeviceEditForm(Context from, qint64 stockId, ProduitModel product,
                                                      AppareilModel device);
Task<std::optional<AppareilModel>> openRepairCostForm(Context from, qint64 stockId, ProduitModel product,
                                                      AppareilModel device);
Task<bool> openArticleEditForm(Context from, ArticleStockModel article);
Task<bool> openThresholdSheet(Context from, ArticleStockModel article);
