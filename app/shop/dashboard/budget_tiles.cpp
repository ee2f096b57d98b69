/*
 * Builds the pair of tiles for the budget and the stock from the cash boxes, the budget and the
 * figures of the chosen period. The budget tile starts as an invitation to enter an amount, and
 * the state of the loaded values then overwrites what differs. The cash boxes come first, and the
 * budget alone is used only while they give no coffre.
 */
#include "app/shop/dashboard/budget_tiles.h"

#include "app/core/navigation.h"
#include "app/core/openers.h"
#include "app/kit/figures.h"
#include "app/kit/hidden_amounts.h"
#include "app/kit/screen_state.h"
#include "app/shop/services/cash.h"
#include "app/shop/services/statistics.h"

namespace {

// Shows everything the shop owns once the service tells it, and until then the money that is left of the budget.
FigureTile budgetTile(Context& context) {
    const auto& boxes = context.watch(cashBoxesProvider);
    const auto& budget = context.watch(budgetProvider);
    FigureTile tile{.label = "Mon budget", .value = "À saisir", .icon = "wallet"};
    // Sets the tone together with the text, so a negative amount turns the tile to Negatif
    // whichever source it came from. The placeholders further down pass 0 to stay neutral.
    const auto tell = [&tile](qint64 amount, const QString& text, const QString& caption) {
        tile.value = text;
        tile.caption = caption;
        tile.tone = amount < 0 ? FigureTone::Negatif : FigureTone::Neutre;
    };
    tile.onTap = wayTo(context, "/budget");
    if (boxes.hasData() && boxes->coffre) {
        // A coffre of 0 without a defined budget keeps "À saisir" and only adds the question. Once
        // a budget is defined, 0 is shown as an amount.
        if (!boxes->budgetDefini && *boxes->coffre == 0)
            tile.caption = "Ajouter un budget ?";
        else
            tell(*boxes->coffre, maskedMoney(*boxes->coffre, context.watch(hideAmountsProvider)),
                 "Argent et stock réunis");
    } else if (budget.hasData() && budget->defini) {
        tell(budget->disponible, formatMoney(budget->disponible), "Argent disponible");
    } else if (budget.hasData()) {
        tile.caption = "Combien avez-vous ?";
        tile.onTap = [context] { start(showBudgetForm(context)); };
    } else if (budget.hasFailed() && !budget.isLoading) {
        tell(0, "—", "Toucher pour réessayer");
        tile.onTap = loadingAgain(context, budgetProvider);
    } else {
        tell(0, "…", "Chargement");
        // Takes back the way to /budget set above, so a tap does nothing during the load.
        tile.onTap = nullptr;
    }
    return tile;
}

FigureTile stockTile(Context& context) {
    const auto& figures = context.watch(shopFiguresProvider, rangeOf(context.watch(statsPeriodProvider)));
    const std::optional<qint64> count = phonesInStock(context.watch(budgetProvider), figures);
    // An empty count is not equal to 1, so the caption is then plural.
    return {.label = "En stock",
            .value = formatCount(count),
            .caption = count == 1 ? "téléphone" : "téléphones",
            .icon = "smartphone",
            .onTap = wayTo(context, "/stock")};
}

}  // namespace

View BudgetStockTiles::build(Context& context) const {
    return FigureTilesRow{.tiles = {budgetTile(context), stockTile(context)}};
}
