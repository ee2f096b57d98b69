/*
 * Builds the page of sales from the filters and the list that the providers hold. A change of
 * filter goes into salesFiltersProvider, which build watches, so the list is asked for again with
 * the new values. The same records then feed the totals and the rows, where wide and narrow
 * layouts get different views. Taps and menu entries start coroutines that open the detail, the
 * correction, the cancellation or a document.
 */
#include "app/shop/counter/pages.h"

#include "app/core/openers.h"
#include "app/kit/figures.h"
#include "app/kit/list_page.h"
#include "app/kit/popovers.h"
#include "app/shop/counter/sale_actions.h"
#include "app/shop/parts/sale_row.h"
#include "app/shop/services/sales.h"

namespace {

// Keeps the id rather than the whole sale, as the detail is opened by id. The returned callback
// owns its copies and can outlive the row it was made for.
std::function<void()> showing(const Context& page, const VenteModel& sale) {
    return [page, id = sale.id] { start(openSaleDetail(page, id)); };
}

// --- filters

QString labelOf(PeriodeVentes period) {
    switch (period) {
        case PeriodeVentes::tout: return "Tout";
        case PeriodeVentes::aujourdhui: return "Aujourd’hui";
        case PeriodeVentes::semaine: return "Cette semaine";
        case PeriodeVentes::mois: return "Ce mois";
    }
    return {};
}

// --- totals; what isn't known yet reads "—"

View totalsStrip(const std::optional<SalesPageTotals>& totals, bool hasMargin) {
    // Without totals the names are bound to a default value, which must not reach the screen as
    // real zeros: known turns each figure into nullopt then, while a total that really is 0 stays
    // 0.
    const auto [sold, count, toCollect, margin] = totals.value_or(SalesPageTotals{});
    const auto known = [&](double figure) { return totals ? std::optional{figure} : std::nullopt; };
    std::vector<StripFigure> figures{{"Vendu", formatMoney(known(sold)), countOrBlank(known(count), "vente(s)")}};
    // A margin of exactly 0 counts as positive. The tone is used only when there are totals; until
    // then the figure stays neutral.
    const FigureTone gain = margin < 0 ? FigureTone::Negatif : FigureTone::Positif;
    if (hasMargin) figures.push_back({"Marge", formatMoney(known(margin)), {}, totals ? gain : FigureTone::Neutre});
    figures.push_back({"Reste à encaisser",
                       formatMoney(known(toCollect)),
                       {},
                       toCollect < 1 ? FigureTone::Neutre : FigureTone::Alerte});
    return FigureStrip{figures, "Totaux calculés sur cette page, ventes annulées exclues."};
}

View totalsTiles(const std::optional<SalesPageTotals>& totals, PeriodeVentes period) {
    const auto [sold, count, toCollect, margin] = totals.value_or(SalesPageTotals{});
    const auto known = [&](double figure) { return totals ? std::optional{figure} : std::nullopt; };
    // Puts the period before the note: the week gives "Cette semaine : totaux calculés sur cette
    // page…", and no period gives "Totaux calculés sur cette page…".
    const bool isNarrowed = period != PeriodeVentes::tout;
    return FigureTilesRow{.tiles = {{.label = "Vendu",
                                     .value = formatMoneyCompact(known(sold)),
                                     .caption = countOrBlank(known(count), "vente(s)")},
                                    {.label = "Reste à encaisser",
                                     .value = formatMoneyCompact(known(toCollect)),
                                     .tone = toCollect > 0 ? FigureTone::Alerte : FigureTone::Neutre}},
                          .note = (isNarrowed ? labelOf(period) + " : totaux" : "Totaux") +
                                  " calculés sur cette page, ventes annulées exclues."};
}

// --- the table of a wide window

struct StateCell {
    VenteModel sale;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // A sale that is neither finished nor cancelled is shown as a draft, so an unfamiliar
        // status ends up there too.
        if (sale.statut == u"terminee") return AppBadge{"Terminée", theme.accent};
        return sale.isCancelled() ? AppBadge{"Annulée", theme.destructive} : AppBadge{"Brouillon"};
    }
};

// After a correction, the new sale that replaces the old one is shown.
Task<void> correct(Context page, VenteModel sale) {
    // Page and sale are taken by value because the coroutine goes on after its caller has
    // returned. When the correction is given up, nothing comes back and no detail opens.
    const auto corrected = co_await openSaleCorrection(page, sale);
    if (corrected) co_await openSaleDetail(page, corrected->id);
}

// The actions for one row. What is offered follows from the state of the sale: a draft can be
// modified but not cancelled, a finished sale can be both, and a cancelled one only gives its
// documents.
struct SaleMenu {
    Context page;
    VenteModel sale;

    View build(Context& context) const {
        // While work on this sale is going on, the spinner takes the place of the button, so no
        // second action can be started from this menu.
        if (workOn(context, sale) != SaleWork::None) return Spinner{18, themeOf(context).mutedText};
        // Copies the page and the sale into the action instead of keeping this, as the menu may be
        // rebuilt or gone by the time the entry is chosen. Any run that takes a page and a sale
        // and returns a task will fit.
        const auto entry = [this](const char* label, const char* icon, auto run) {
            return Action{label, icon, [page = page, sale = sale, run] { start(run(page, sale)); }};
        };
        // Binds the type, so that issueDocument can be called with a page and a sale like the
        // other entries.
        const auto document = [](const char* type) {
            return [type](Context page, VenteModel sale) { return issueDocument(page, sale, type); };
        };
        std::vector<Action> entries{entry("Générer la facture", "file-text", document("facture")),
                                    entry("Générer un reçu", "receipt-text", document("recu"))};
        if (!sale.isCancelled()) entries.push_back(entry("Modifier", "pencil", correct));
        if (sale.statut == u"terminee") {
            entries.push_back(entry("Annuler la vente", "ban", confirmCancelSale));
            // Marks the entry just added, so it has to follow that push_back directly.
            entries.back().isDestructive = true;
        }
        return ActionsMenuButton{entries};
    }
};

View salesTable(const Context& page, const SharedRecords<VenteModel>& sales) {
    const Theme& theme = themeOf(page);
    const auto number = [](const VenteModel& sale) {
        return TableName{sale.numero, formatLongDateFr(sale.saleDate())};
    };
    // Cancelled sales are written in muted colours.
    const auto look = [muted = theme.mutedText](auto colorOf) {
        // Wraps a choice of colour into the style of a cell. Being cancelled comes first: a
        // cancelled sale with a loss is muted, not red. The captures are copies, because the table
        // calls this after salesTable has returned.
        return [=](const VenteModel& sale) {
            return TextStyle{.weight = 500, .color = sale.isCancelled() ? muted : colorOf(sale)};
        };
    };
    // A default QColor is invalid, which stands for no colour of its own.
    const auto plain = look([](const VenteModel&) { return QColor{}; });
    // An unknown margin counts as 0 and so isn't coloured as a loss; -500 is.
    const auto gain = look(
        [loss = theme.destructive](const VenteModel& sale) { return sale.margin().value_or(0) < 0 ? loss : QColor{}; });
    const auto owed = look([paid = theme.mutedText, owed = theme.accents.amber](const VenteModel& sale) {
        return sale.amountDue() < 1 ? paid : owed;
    });
    const auto lineCount = [](const VenteModel& sale) { return formatCount(sale.articles.size()); };
    const DataTableView<VenteModel> table{
        .columns =
            {{.title = "Numéro", .cell = number, .width = 112},
             {.title = "Client", .text = buyerOf, .share = 3},
             {.title = "Articles", .text = lineCount, .width = 56, .isAmount = true, .givesWay = 1},
             {.title = "Vendu", .amount = std::mem_fn(&VenteModel::totalVente), .look = plain, .share = 2},
             {.title = "Marge", .amount = std::mem_fn(&VenteModel::margin), .look = gain, .share = 2, .givesWay = 2},
             {.title = "Reste dû", .amount = std::mem_fn(&VenteModel::amountDue), .look = owed, .share = 2},
             {.title = "Statut", .cell = [](const VenteModel& sale) { return StateCell{sale}; }, .width = 80},
             {.cell =
                  [page](const VenteModel& sale) {
                      return SaleMenu{page, sale};
                  },
              .width = 28}},
        .rows = sales,
        .onRowTap = [page](const VenteModel& sale) { showing(page, sale)(); }};
    // The column is taken out by its title, so this text and the title above have to change
    // together.
    return seesMargins(page.read(sessionProvider)) ? table : table.without({"Marge"});
}

View saleRow(const Context& page, const VenteModel& sale) {
    return SaleRow{.sale = sale, .showsMargin = true, .onTap = showing(page, sale)};
}

}  // namespace

View SalesListScreen::build(Context& context) const {
    // Holds the current period and is also what the filter control below works on, so both show
    // the same choice.
    const auto period = chosenIn(context, salesFiltersProvider, &SalesFilters::period);
    Choices<PeriodeVentes> periods;
    for (const PeriodeVentes each : membersOf<PeriodeVentes>()) periods.push_back({labelOf(each), each});
    const auto sales = listed(context, salesListProvider, context.watch(salesFiltersProvider),
                              "Les ventes n’ont pas pu être chargées.");
    // Layout, rights and period are fixed in this build and copied, since PageTotals calls the
    // function with the totals, or with none while they aren't known. Watching the session here
    // rebuilds the page when the rights change.
    const auto totals = [isWide = isWideLayout(context), hasMargin = seesMargins(context.watch(sessionProvider)),
                         period = period.value](const std::optional<SalesPageTotals>& totals) {
        return isWide ? totalsStrip(totals, hasMargin) : totalsTiles(totals, period);
    };
    return ListPage{
        .title = "Ventes",
        .subtitle = "Chaque vente sort le stock, fige la marge et ouvre une créance si le client n’a pas tout réglé.",
        .search = {"Numéro de vente ou client…", chosenIn(context, salesFiltersProvider, &SalesFilters::search), 350ms},
        .add = {"Nouvelle vente", [context] { start(openNewSale(context)); }, "Enregistrer une vente"},
        .filters = {filterBy(context, period, periods)},
        .summary = PageTotals<VenteModel, SalesPageTotals>{sales, totalsOf, totals},
        .rows = rowsOf(context, sales, salesTable, saleRow),
        .empty = {.icon = "shopping-bag",
                  .title = "Aucune vente",
                  .message = "Enregistrez votre première vente : le stock sort tout seul et la marge se calcule."},
        .countedAs = "vente"};
}
