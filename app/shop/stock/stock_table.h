#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// The references of a depot in columns, each with what can be done with it. For wide windows.
View stockTable(const Context& page, const std::vector<ArticleStockModel>& articles);
