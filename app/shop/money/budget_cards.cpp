#include "app/shop/money/budget_cards.h"

View BudgetStockTiles::build(Context&) const { return nullptr; }
