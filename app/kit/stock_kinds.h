#pragma once

#include "app/records/enumerations.h"
#include "engine/providers.h"

// The kinds of article that a shop keeps, as menus and filters name them.

struct StockKindLook {
    QString label, icon;
};
StockKindLook lookOf(Rayon kind);

// The kind that the user has chosen, in the stock's filters or in the sidebar; none shows the whole stock.
extern const Provider<std::optional<Rayon>> shownStockKindProvider;
