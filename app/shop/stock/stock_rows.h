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

// At the foot of a narrow window: "Inventaire", "Sortie" and "Entrée" of the kind that is shown. The page tells how
// they ended, since the foot goes when the window is widened meanwhile.
struct StockBottomBar {
    Context page;
    View build(Context& context) const;
};

struct ModelResultsLink {
    View build(Context& context) const;
};
