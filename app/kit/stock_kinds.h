#pragma once

#include "app/records/enumerations.h"
#include "engine/providers.h"

// The kinds of article that a shop keeps, as menus and filters name them.

struct StockKindLook {
    QString label, icon;
};
StockKindLook lookOf(Rayon kind);

// What the stock is narrowed to, there and in the sidebar; all of it for none.
extern const Provider<std::optional<Rayon>> shownStockKindProvider;
