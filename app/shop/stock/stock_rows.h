#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// The stock in lists.

struct StockReferenceCard {
    ArticleStockModel article;
    std::function<void()> onTap;
    View build(Context& context) const;
};

struct StockMovementRow {
    MouvementStockModel movement;
    View build(Context& context) const;
};

// At the foot of a narrow window: "Inventaire", "Sortie" and "Entrée" of the kind that is shown.
struct StockBottomBar {
    View build(Context& context) const;
};

struct ModelResultsLink {
    View build(Context& context) const;
};
