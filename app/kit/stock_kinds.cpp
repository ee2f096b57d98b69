/*
 * Gives each kind of article its label and icon, and defines the provider of the chosen kind,
 * which starts with none.
 */
#include "app/kit/stock_kinds.h"

#include "app/core/paged_list.h"

StockKindLook lookOf(Rayon kind) {
    switch (kind) {
        case Rayon::telephone: return {"Téléphones", "smartphone"};
        case Rayon::tablette: return {"Tablettes", "tablet"};
        case Rayon::montre: return {"Montres", "watch"};
        case Rayon::ecouteurs: return {"Écouteurs", "headphones"};
        case Rayon::accessoire: return {"Accessoires", "cable"};
        case Rayon::piece: return {"Pièces", "cpu"};
    }
    // Reached only by a value outside the cases, which gets an empty label and icon. Without a
    // default, compilers can warn of a kind that was forgotten above.
    return {};
}

const Provider<std::optional<Rayon>> shownStockKindProvider{nothingChosen<std::optional<Rayon>>};
