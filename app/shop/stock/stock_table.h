#pragma once

#include "app/kit/tables.h"
#include "app/records/stock.h"

// The references of a depot in columns, each with what can be done with it. For wide windows.
View stockTable(const Context& page, const SharedRecords<ArticleStockModel>& articles);
