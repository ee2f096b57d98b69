/*
 * Builds the stock page, with the references of the chosen depot or, in a wide window, the history
 * of movements. What is shown depends on shared providers: the chips write the filters, the kind
 * and the depot there, and the page watches them and is built again with the stock that results.
 * The State picks the layout by width and by whether there is a depot, and hands a ListPage its
 * search, filters, totals, rows and texts for an empty list. It keeps one thing itself, the last
 * loaded stock, so that the counts on the chips stay while another is loaded.
 */
#include "app/shop/stock/pages.h"

#include "app/kit/avatars.h"
#include "app/kit/chips.h"
#include "app/kit/code_scan.h"
#include "app/kit/figures.h"
#include "app/kit/list_page.h"
#include "app/kit/round_button.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_entry_queue.h"
#include "app/shop/stock/movements_table.h"
#include "app/shop/stock/network_visibility.h"
#include "app/shop/stock/pending_entries.h"
#include "app/shop/stock/stock_actions.h"
#include "app/shop/stock/stock_detail_views.h"
#include "app/shop/stock/stock_rows.h"
#include "app/shop/stock/stock_table.h"

namespace {

// --- filters

void setFilters(const Context& page, const StockFilters& filters) {
    // The filters are replaced as a whole, so a caller has to start from those shown to keep the
    // ones it doesn't mean to change.
    page.providers().set(stockFiltersProvider, filters);
}
void showKind(const Context& page, std::optional<Rayon> kind) { page.providers().set(shownStockKindProvider, kind); }

QString labelOf(FiltreStock state) {
    switch (state) {
        case FiltreStock::tout: return "Toutes quantités";
        case FiltreStock::seuil: return "Sous le seuil";
        case FiltreStock::rupture: return "En rupture";
    }
    return {};
}

// A second tap on the chosen chip shows all kinds again. On a wide page these chips look like all its other filters.
ChipRow kindChips(const Context& page, std::optional<Rayon> shown, const std::map<Rayon, qint64>& units) {
    const ChipLook look = isWideLayout(page) ? ChipLook::Filter : ChipLook::Pill;
    ChipRow row{
        {ChoicePill{.label = "Tout", .isSelected = !shown, .look = look, .onTap = [page] { showKind(page, {}); }}}};
    for (const Rayon kind : membersOf<Rayon>()) {
        // A kind of which nothing is counted may be missing from the map. It counts as 0, and its
        // chip then shows the label without a figure.
        const auto known = units.find(kind);
        const qint64 count = known == units.end() ? 0 : known->second;
        const auto [label, icon] = lookOf(kind);
        const auto next = shown == kind ? std::nullopt : std::optional{kind};
        row.chips.push_back(ChoicePill{.label = count > 0 ? label + " · " + formatCount(count) : label,
                                       .isSelected = shown == kind,
                                       .look = look,
                                       .icon = icon,
                                       .longest = label + " · 000",
                                       .onTap = [page, next] { showKind(page, next); }});
    }
    return row;
}

ChoicePill filterChip(const Context& page, const QString& label, bool isSelected, const StockFilters& next) {
    return {.label = label, .isSelected = isSelected, .look = ChipLook::Filter, .onTap = [page, next] {
                setFilters(page, next);
            }};
}

std::vector<View> stateChips(const Context& page, const StockFilters& shown) {
    std::vector<View> chips;
    for (const FiltreStock state : membersOf<FiltreStock>()) {
        StockFilters next = shown;
        next.state = state;
        ChoicePill chip = filterChip(page, labelOf(state), shown.state == state, next);
        if (state == FiltreStock::seuil) chip.icon = "triangle-alert";
        chips.push_back(chip);
    }
    return chips;
}

// The chosen one stays in sight where a search finds none of it.
std::vector<View> brandChips(const Context& page, const StockFilters& shown, std::vector<BrandCount> brands) {
    const auto isChosen = [&shown](const BrandCount& each) { return shown.brand && shown.brand->id == each.brand.id; };
    // The brand is added without a count of its references, so its chip shows the name alone, and
    // a tap on it lifts the filter.
    if (shown.brand && std::ranges::none_of(brands, isChosen)) brands.push_back({*shown.brand});
    // This is the present choice without a brand. It serves the "Toutes" chip and also a tap on
    // the chosen brand, which is the way back in a wide window, where "Toutes" is left out.
    StockFilters all = shown;
    all.brand.reset();
    std::vector<View> chips;
    if (!isWideLayout(page)) chips.push_back(filterChip(page, "Toutes", !shown.brand, all));
    for (const BrandCount& each : brands) {
        StockFilters next = all;
        if (!isChosen(each)) next.brand = each.brand;
        const QString count = each.references > 0 ? " · " + formatCount(each.references) : "";
        ChoicePill chip = filterChip(page, each.brand.nom + count, isChosen(each), next);
        chip.leading = MiniAvatar{each.brand.nom};
        chips.push_back(chip);
    }
    return chips;
}

// Brands have a row of their own in narrow windows, where few chips fit on one.
View filterChips(const Context& page, const StockFilters& shown, const std::vector<BrandCount>& brands) {
    std::vector<View> states = stateChips(page, shown);
    if (brands.empty() && !shown.brand) return ChipRow{states};
    const std::vector<View> ofBrands = brandChips(page, shown, brands);
    if (!isWideLayout(page)) return Column{.gap = gap8, .children = {ChipRow{states}, ChipRow{ofBrands}}};
    states.push_back(FilterBarDivider{});
    std::ranges::copy(ofBrands, std::back_inserter(states));
    return ChipRow{states};
}

// --- totals; what isn't known yet reads "—"

View totalsOf(const Context& page, const StockTotals& totals) {
    const QString note = totals.isTruncated ? "Totaux calculés sur les 1 000 premières références." : QString{};
    const bool seesValue = seesMargins(page.watch(sessionProvider));
    const QString units = formatCount(totals.units), value = formatMoney(totals.valueAtCost);
    if (isWideLayout(page)) {
        FigureStrip strip{{{"Unités", units}}, note};
        if (seesValue) strip.figures.push_back({"Valeur au coût", value});
        strip.figures.push_back({"Sous le seuil",
                                 formatCount(totals.belowThreshold),
                                 {},
                                 totals.belowThreshold > 0 ? FigureTone::Alerte : FigureTone::Neutre});
        return strip;
    }
    FigureTile first{.label = "Unités", .value = units, .tone = FigureTone::Accent, .share = 2};
    // With margins in view the first tile shows the value and the units move into its caption;
    // without them the units keep the tile.
    if (seesValue) first.label = "Valeur", first.value = value, first.caption = countOrBlank(totals.units, "unités");
    return FigureTilesRow{.tiles = {first, {.label = "Références", .value = formatCount(totals.references)}},
                          .note = note};
}

// --- ways in and out

std::function<void()> moving(const Context& page, SensMouvement way) {
    return [page, way] { start(moveStock(page, way)); };
}

std::vector<View> movementButtons(const Context& page, bool hasDepot) {
    const auto button = [=](const char* label, const char* icon, ButtonLook look, std::function<void()> onTap) {
        // Without a depot the buttons stay in place but get no action, since there is nothing to
        // move goods into or out of.
        return AppButton{.label = label, .look = look, .icon = icon, .onTap = actionIf(hasDepot, std::move(onTap))};
    };
    return {button("Inventaire", "clipboard-check", ButtonLook::Outline, moving(page, SensMouvement::ajuster)),
            button("Sortie", "package-minus", ButtonLook::Outline, moving(page, SensMouvement::sortir)),
            button("Entrée", "package-plus", ButtonLook::Primary, [page] { start(enterStock(page)); })};
}

// All kinds of stock that can be entered, followed by the two other movements.
std::vector<Action> entryChoices(const Context& page) {
    std::vector<Action> choices;
    for (const Rayon kind : membersOf<Rayon>()) {
        const StockKindEntry entry = entryOf(kind);
        choices.push_back(
            {entry.title, lookOf(kind).icon, [page, kind] { start(enterStock(page, kind)); }, entry.description});
    }
    choices.push_back(
        {"Sortie", "package-minus", moving(page, SensMouvement::sortir), "Un appareil qui part hors vente"});
    choices.push_back({"Inventaire", "clipboard-check", moving(page, SensMouvement::ajuster),
                       "Corriger une quantité après comptage"});
    return choices;
}

MessageState nothingInStock(const Context& page, bool hasDepot, std::optional<Rayon> kind) {
    // An account without a depot has nothing to enter goods into, so this text offers no button.
    if (!hasDepot)
        return {.icon = "warehouse",
                .title = "Aucun dépôt de stock",
                .message =
                    "Votre compte n’a pas de stock à lui : le stock d’une boutique appartient à son "
                    "patron. Demandez-lui ce qu’il a en rayon, ou ouvrez votre propre boutique."};
    const auto state = [page, kind](const QString& title, const QString& message, const QString& way) {
        const AppButton entry{
            .label = way, .icon = "package-plus", .onTap = [page, kind] { start(enterStock(page, kind)); }};
        return MessageState{.icon = "package-open", .title = title, .message = message, .actions = {entry}};
    };
    if (isWideLayout(page))
        return state("Stock vide", "Faites entrer vos premiers téléphones : chaque vente les sortira toute seule.",
                     "Faire une entrée");
    return state("Aucune référence",
                 kind ? "Rien en " + lookOf(*kind).label.toLower() + " pour l’instant. Touchez « + » pour en entrer."
                      : "Enregistrez une entrée pour faire entrer vos premiers appareils en stock.",
                 "Enregistrer une entrée");
}

// Goods come in and go out at the depot that is shown, so it is named wherever there are several.
View depotChoice(Context& page, const std::optional<StockModel>& shown) {
    const auto& depots = page.watch(stocksProvider);
    // With one depot there is nothing to choose, and until the depots are loaded it isn't known
    // how many there are.
    if (!shown || !depots.hasData() || depots->size() < 2) return {};
    ChipRow row{.isChoice = true};
    // The id is copied into the action, because depot refers to an entry of the loaded list, which
    // may be gone by the time of the tap.
    for (const StockModel& depot : *depots)
        row.chips.push_back(ChoicePill{
            .label = depot.nom,
            .isSelected = shown->id == depot.id,
            .look = isWideLayout(page) ? ChipLook::Filter : ChipLook::Pill,
            .icon = "warehouse",
            .onTap = [page, id = depot.id] { page.providers().set(selectedStockIdProvider, std::optional{id}); }});
    return row;
}

// What runs short may lie in another depot than the one shown.
QString shortElsewhere(const Context& page, const std::optional<StockModel>& shown) {
    const auto& low = page.watch(stockAlertsProvider);
    const auto& depots = page.watch(stocksProvider);
    if (!shown || !low.hasData() || !depots.hasData()) return {};
    // Only depots with at least one alert are named, and the one on screen is left out. Alerts in
    // A and B while C is shown give "« A » et « B »".
    QStringList names;
    for (const StockModel& depot : *depots)
        if (depot.id != shown->id && std::ranges::count(*low, depot.id, &ArticleStockModel::stockId) > 0)
            names += "« " + depot.nom + " »";
    return names.isEmpty() ? QString{} : "Ce qui est sous le seuil se trouve dans " + names.join(" et ") + ".";
}

View referenceRow(const Context& page, const ArticleStockModel& article) {
    return StockReferenceCard{article, [page, id = article.produitId] { start(openStockReference(page, id)); }};
}

}  // namespace

class StockScreen::State : public ViewState<StockScreen> {
    View build(Context& context) override {
        // The choice of the history outlives a narrowing of the window: there the references are
        // shown, and widening brings the history back.
        const bool isWide = isWideLayout(context), showsMovements = isWide && context.watch(showsMovementsProvider);
        const auto depots = context.watch(selectedStockProvider);
        const std::optional<StockModel> depot = depots.hasData() ? *depots : std::nullopt;
        // Both are false while the depot is loading. hasDepot is what an action needs; hasNone,
        // known only after loading, removes the buttons and the foot and brings the text about a
        // missing depot, which would be premature before that.
        const bool hasDepot = depot.has_value(), hasNone = depots.hasData() && !depot;
        // This loads them early, so that the pages of references offer them at once.
        context.read(transferDestinationsProvider);
        ListPage page = showsMovements ? movements(context) : references(context, depot, !hasNone);
        page.title = "Stock";
        page.subtitle = "Chaque mouvement est tracé, et le coût moyen qui en découle sert de base à vos marges.";
        page.lead = lead(context, depot);
        if (isWide && !hasNone) page.actions = movementButtons(context, hasDepot);

        // The key is 0 for the references and 1 for the history, which keeps the two lists apart
        // although both are a ListPage.
        const View list = keyed(quint64(showsMovements), page);
        const View foot = isWide || hasNone ? View{} : StockBottomBar{context};
        const std::vector<Action> entries = hasDepot ? entryChoices(context) : std::vector<Action>{};
        const auto lookUp = [context](const QString& number) { goOrPush(context, "/imei?numero=" + number); };
        return ScanListener{lookUp, FootedPage{FloatingActions{list, entries, "Que voulez-vous entrer ?"}, foot}};
    }

    // Entries that wait for a connection, and the choices of the depot and of stock or history.
    View lead(Context& context, const std::optional<StockModel>& shown) {
        const auto& entries = context.watch(pendingEntriesProvider);
        const View waiting = entries.hasData() && !entries->empty() ? View{PendingEntriesBanner{}} : View{};
        // The flag serves as the index of the chosen tab: false is 0, the stock, and true is 1,
        // the history.
        const SegmentTabs tabs{{"État du stock", "Historique"},
                               context.watch(showsMovementsProvider),
                               [context](int chosen) { context.providers().set(showsMovementsProvider, chosen == 1); }};
        View choices = depotChoice(context, shown);
        if (isWideLayout(context)) choices = Row{.gap = gap16, .children = {tabs, Expanded{choices}}};
        // Narrow windows have no tabs, so with one depot and nothing waiting there is no lead at
        // all. In a wide window the tabs alone make one.
        if (!waiting && !choices) return {};
        return Column{.gap = gap12, .children = {waiting, choices}};
    }

    // The table is handed no movements, so it finds them itself, and the count of 1 says nothing
    // of how many there are.
    static ListPage movements(const Context& context) {
        return {.rows = {.source = {.onRetry = loadingAgain(context, stockMovementsProvider)},
                         .count = 1,
                         .table = StockMovementsTable{}}};
    }

    ListPage references(Context& context, const std::optional<StockModel>& depot, bool hasDepot) {
        const bool isWide = isWideLayout(context);
        const auto filters = chosenIn(context, stockFiltersProvider);
        const auto kind = chosenIn(context, shownStockKindProvider);
        const auto& stock = context.watch(shownStockProvider);
        // What the filters count stays in its place while others of the same depot are looked for.
        if (stock.hasData() || (counted_ && depot && counted_->depot != depot->id)) counted_ = stock.data;
        // It is static because shown and counted may refer to it, and it stands for a stock
        // without articles, brands or counts.
        static const ShownStock nothing;
        // Rows and totals come from shown, the figures on the chips from counted. While a new
        // search has no data yet, shown is empty and counted still holds the last result. Changing
        // the depot drops it, since those counts would belong to another one.
        const ShownStock &shown = stock.hasData() ? *stock : nothing, &counted = counted_ ? *counted_ : nothing;
        const qint64 count = std::ssize(shown.articles);
        const bool isGrowing = stock.hasData() && stock->isGrowing();
        // As long as the stock is still growing and no article has come, the list counts as
        // loading, so that it doesn't claim too early that nothing was found. Where the total
        // isn't known, the number loaded takes its place: 100 loaded of 340, or else 100 of 100.
        const Listed<ArticleStockModel> articles{
            {stock.data, stock.hasData() ? &stock->articles : nullptr},
            {.state =
                 isGrowing && count == 0 ? LoadState{true} : loadStateOf(stock, "Le stock n’a pas pu être chargé."),
             .onRetry = [context] { reloadShownStock(context); },
             .paging = {
                 .total = qint64(shown.totals.references.value_or(count)), .loaded = count, .isLoading = isGrowing}}};
        const auto& session = context.watch(sessionProvider).session;
        const bool hasResults = session && !session->hasAccessList();
        // Further down, *kind.value is read only after isOn, so isOn must not be set without a
        // chosen kind. On a wide page one counted kind is enough to keep it on; in a narrow window
        // the chosen kind itself has to be among those counted.
        ListFilter ofKind = filterBy(kind, kindChips(context, kind.value, counted.unitsByKind));
        // A depot without anything of a kind says so in a narrow window, and one without anything says that.
        ofKind.isOn =
            ofKind.isOn && (isWide ? !counted.unitsByKind.empty() : counted.unitsByKind.contains(*kind.value));
        // The text for no match has three cases. If only the first references were searched, it
        // advises a search by name. If none is below the threshold here, it names other depots
        // where some are. Otherwise it is empty.
        return {
            .search = {"Rechercher un modèle…", chosenIn(context, stockFiltersProvider, &StockFilters::search), 250ms},
            .filters = {ofKind, filterBy(filters, filterChips(context, filters.value, counted.brands))},
            .summary = totalsOf(context, shown.totals),
            .extra = !isWide && hasResults ? View{ModelResultsLink{}} : View{},
            .rows = rowsOf(context, articles, stockTable, referenceRow),
            .foot = Row{.children = {Box{.width = 640, .child = NetworkVisibilityCard{}}}},
            .empty = nothingInStock(context, hasDepot, kind.value),
            .noMatch = shown.totals.isTruncated
                           ? "Rien dans les 1 000 premières références : cherchez le modèle par son nom."
                       : count == 0 && filters.value.state == FiltreStock::seuil ? shortElsewhere(context, depot)
                                                                                 : "",
            .countedAs = "référence"};
    }

    // Held in the State because it has to last from one build to the next. The shared pointer
    // keeps the last result alive after the provider has moved on to another.
    std::shared_ptr<const ShownStock> counted_;
};
OpenedPart StockScreen::open() { return openState<StockScreen>(); }
