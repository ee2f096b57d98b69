/*
 * Lists the reader's own listings, with filters, a badge for the state and a menu on each row.
 * build() fills one ListPage for both layouts, then narrows the loaded listings by the filters of
 * the current layout and turns the rest into wide or narrow rows. The helpers that judge state,
 * such as isGone(), are shared by the badges and the narrow filter, so a change there moves
 * listings between filters as well as changing their label.
 */
#include "app/core/my_shops.h"
#include "app/core/openers.h"
#include "app/kit/list_page.h"
#include "app/kit/photos.h"
#include "app/kit/popovers.h"
#include "app/network/listings/listing_options.h"
#include "app/network/listings/pages.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/own_listings.h"

namespace {

using Listings = std::vector<PublicationModel>;

// --- what is chosen: a narrow window has room for the main states only

struct WideFilter {
    QString state, kind;  // an empty text stands for all
    // Compares both fields, so two choices are equal only when state and kind both match.
    bool operator==(const WideFilter&) const = default;
};
// Each layout keeps its choice in a provider of its own, so a filter set in a wide window does not
// carry over to the narrow one.
const Provider<WideFilter> wideFilterProvider{nothingChosen<WideFilter>};
const Provider<FiltreMesAnnonces> narrowFilterProvider{nothingChosen<FiltreMesAnnonces>};

// A wanted listing is never sold out.
bool isGone(const PublicationModel& listing) {
    // A hidden listing is not counted as gone, whatever its stock. For a wanted listing the
    // isSoldOut() test is skipped, but a statut of "epuisee" still counts.
    return !isHidden(listing) && (listing.statut == u"epuisee" || (!isWanted(listing) && isSoldOut(listing)));
}

// Apart from toutes, the filters share out the listings without overlap: a hidden one is in
// masquees, a gone one in epuisees, and the rest in actives. This holds because isGone() excludes
// hidden listings.
bool isWithin(FiltreMesAnnonces filter, const PublicationModel& listing) {
    switch (filter) {
        case FiltreMesAnnonces::toutes: return true;
        case FiltreMesAnnonces::actives: return !isHidden(listing) && !isGone(listing);
        case FiltreMesAnnonces::masquees: return isHidden(listing);
        case FiltreMesAnnonces::epuisees: return isGone(listing);
    }
    // Reached by a value that no case names; such a filter matches nothing.
    return false;
}

// --- one of them

AppBadge kindBadge(const PublicationModel& listing, const Theme& theme) {
    if (isWanted(listing)) return {.label = "Recherche", .color = theme.accents.sky, .icon = "search"};
    if (isArrival(listing)) return {.label = "Arrivage", .color = theme.accents.violet, .icon = "package-open"};
    return {.label = "À vendre", .color = theme.accent, .icon = "tag"};
}

// The order matters: expiree is tested first, so it keeps its orange even where isHidden() is true
// as well. Other hidden listings get a default QColor, which is invalid and so stands for no
// colour.
QColor colorOfState(const PublicationModel& listing, const AccentPalette& accents) {
    if (listing.statut == u"expiree") return accents.orange;
    if (isHidden(listing)) return {};
    return isGone(listing) ? accents.amber : accents.emerald;
}

AppBadge stateBadge(const PublicationModel& listing, const Theme& theme) {
    // The gone state overrides the text of stateOf(), so a listing for sale that has sold out
    // reads "Épuisée" even if its statut says otherwise.
    return {.label = isGone(listing) ? "Épuisée" : stateOf(listing), .color = colorOfState(listing, theme.accents)};
}

// A batch shows how many lines it has instead of a price. For other kinds a dash marks an unknown
// price, so the column is not left blank.
QString amountOf(const PublicationModel& listing) {
    const qint64 lines = std::ssize(listing.lignes);
    if (isArrival(listing)) return formatCountOf(lines, "ligne");
    const auto price = priceOf(listing);
    return price ? formatMoney(double(*price)) : "—";
}

View actionsOf(const Context& page, const PublicationModel& listing) {
    return ActionsMenuButton{ownListingOptions(page, listing, {}), "Actions sur " + listing.titre};
}

std::function<void()> opening(const Context& page, const PublicationModel& listing) {
    // Keeps a copy of the page context and the id alone; the listing screen loads the record by
    // that id when it opens.
    return [page, id = listing.id] { start(openListing(page, id)); };
}

View figure(const QString& icon, const QString& text, const Theme& theme) {
    const TextStyle style{.size = theme.text.small, .color = theme.mutedText, .maxLines = 1, .equalFigures = true};
    return Row{.gap = gap4, .children = {Icon{icon, 14, theme.mutedText}, Text{text, style}}};
}

View figuresOf(const PublicationModel& listing, const Theme& theme) {
    // Without engagement data a default record is used, so the row shows zeros rather than gaps.
    // The narrow row does the opposite and leaves out counts that are zero or unknown.
    const EngagementModel known = listing.engagement.value_or(EngagementModel{});
    const auto count = [](qint64 number) { return formatCount(double(number)); };
    Wrap figures{.gap = gap12, .rowGap = gap4};
    figures.children = {figure("eye", formatCountOf(known.vues.value_or(0), "vue"), theme),
                        figure("heart", count(known.reactions), theme),
                        figure("message-circle", count(known.commentaires), theme)};
    // A wanted listing offers no stock, so it has no figure for pieces left.
    if (!isWanted(listing))
        figures.children.push_back(figure("package", count(listing.quantiteDisponible) + " dispo.", theme));
    if (const auto date = dateOf(listing)) figures.children.push_back(figure("clock", formatRelativeTime(date), theme));
    return figures;
}

View wideRow(const Context& page, const PublicationModel& listing) {
    constexpr double photoSize = 72;
    const Theme& theme = themeOf(page);
    const View photo = NetworkPhoto{.path = coverOf(listing),
                                    .width = photoSize,
                                    .height = photoSize,
                                    .radius = theme.controlRadius,
                                    .emptyIcon = "smartphone"};
    const AppBadge flash{.label = "Vente flash", .color = theme.accents.orange, .icon = "zap"};
    const View badges = Wrap{
        .gap = gap8,
        .rowGap = gap4,
        .children = {kindBadge(listing, theme), stateBadge(listing, theme), listing.venteFlash ? View{flash} : View{}}};
    const View texts =
        Column{.gap = gap8,
               .children = {badges, Text{listing.titre, {.weight = 600, .maxLines = 1}}, figuresOf(listing, theme)}};
    // "Négociable" is shown only beside a known price, for without one there is nothing to
    // negotiate from.
    const bool isOpenToOffers = listing.negociable && priceOf(listing);
    const View price = Column{
        .across = Across::End,
        .children = {
            Text{amountOf(listing), {.weight = 700, .maxLines = 1, .equalFigures = true}},
            isOpenToOffers ? View{Text{"Négociable", {.size = theme.text.small, .color = theme.mutedText}}} : View{}}};
    // The spoken label gives title, state and amount, a shorter text than all the figures on the
    // card.
    return BorderedCard{
        .padding = gap12,
        .onTap = opening(page, listing),
        .spokenLabel = QStringList{listing.titre, stateBadge(listing, theme).label, amountOf(listing)}.join(", "),
        .child = Row{.gap = gap16, .children = {photo, Expanded{texts}, price, actionsOf(page, listing)}}};
}

View narrowRow(const Context& page, const PublicationModel& listing) {
    const AppBadge state = stateBadge(listing, themeOf(page));
    const EngagementModel known = listing.engagement.value_or(EngagementModel{});
    const auto counted = [](std::optional<qint64> count, const char* of) {
        // An empty optional compares as less than any number, so this one test rejects both
        // unknown and zero, and the dereference happens only when there is a value. A count of 3
        // gives a text, 0 gives none.
        return count > 0 ? formatCountOf(*count, of) : QString{};
    };
    return RecordListRow{
        .title = listing.titre,
        .subtitle = joinKnown({townOf(listing), formatRelativeTime(dateOf(listing)), counted(known.vues, "vue"),
                               counted(known.contacts, "contact"), publishedBy(listing)}),
        .amount = amountOf(listing),
        .badge = state.label,
        .badgeColor = state.color,
        .leading = NetworkPhoto{.path = coverOf(listing),
                                .width = 44,
                                .height = 44,
                                .radius = themeOf(page).controlRadius,
                                .emptyIcon = "smartphone"},
        .trailing = actionsOf(page, listing),
        .onTap = opening(page, listing)};
}

View showcaseTile(const Context& page) {
    const auto& shop = page.watch(myShopProvider);
    // Two levels are tested: whether the answer has loaded, and whether it holds a shop. A reader
    // without a shop gets no tile, and the (*shop)-> reads below depend on both tests.
    if (!shop.hasData() || !*shop) return {};
    const auto open = [page, id = (*shop)->id, name = (*shop)->nom] { start(openShopPage(page, id, name)); };
    return TileGroup{
        .tiles = {ActionTile{
            .icon = "store", .title = "Voir ma vitrine — " + (*shop)->nom, .hasChevron = true, .onTap = open}}};
}

}  // namespace

// The page starts from texts that fit both layouts, and each branch then sets its own filters.
// Loading and failure stay with listings, whose contents only() narrows.
View MyListingsScreen::build(Context& context) const {
    const bool isWide = isWideLayout(context);
    ListPage page{
        .title = "Mes annonces",
        .subtitle = "Ce que vous proposez au réseau : mise en ligne, visibilité, quantités restantes.",
        .add = {.label = "Publier", .onTap = wayTo(context, "/publier"), .firstLabel = "Publier une annonce"},
        .empty = {.icon = "megaphone",
                  .title = isWide ? "Aucune annonce ici" : "Aucune annonce",
                  .message = isWide ? "Publier prend une minute : un titre, un prix, une photo. Les confrères qui "
                                      "cherchent ce modèle vous trouvent ensuite par la recherche."
                                    : "Publiez votre premier appareil : le réseau le voit dans la seconde."},
        .countedAs = "annonce"};
    // Copies the texts for an empty list as a default for a filter without matches. The wide
    // layout keeps them; the narrow one replaces them below, so these lines must come before the
    // branch.
    page.noMatchTitle = page.empty.title;
    page.noMatch = page.empty.message;
    auto listings = listed(context, ownListingsProvider, {}, "Vos annonces n’ont pas pu être chargées.");
    if (isWide) {
        const auto state = chosenIn(context, wideFilterProvider, &WideFilter::state);
        const auto kind = chosenIn(context, wideFilterProvider, &WideFilter::kind);
        page.filters = {filterBy(context, state,
                                 {{"Toutes", ""},
                                  {"En ligne", "active"},
                                  {"Brouillons", "brouillon"},
                                  {"Épuisées", "epuisee"},
                                  {"Expirées", "expiree"},
                                  {"Masquées", "archivee"}}),
                        filterBy(context, kind,
                                 {{"Tous les types", ""},
                                  {"À vendre", "vente"},
                                  {"Recherches", "recherche"},
                                  {"Arrivages", "arrivage"}})};
        // Compares the stored statut, whereas the narrow filter goes through isWithin(). A visible
        // listing for sale with statut "active" that has sold out is thus under "En ligne" here
        // and under "Épuisées" in a narrow window.
        if (state.isSet()) listings = listings.only([&](const auto& each) { return each.statut == state.value; });
        // Applied to what the state filter left, so a listing must meet both when both are set.
        if (kind.isSet()) listings = listings.only([&](const auto& each) { return each.type == kind.value; });
    } else {
        const auto filter = chosenIn(context, narrowFilterProvider);
        page.lead = showcaseTile(context);
        const Choices<FiltreMesAnnonces> states{{"Toutes", FiltreMesAnnonces::toutes},
                                                {"Actives", FiltreMesAnnonces::actives},
                                                {"Masquées", FiltreMesAnnonces::masquees},
                                                {"Épuisées", FiltreMesAnnonces::epuisees}};
        page.filters = {filterBy(context, filter, states)};
        // Finds the label that belongs to the chosen value and builds the title from it, so a
        // state added to the choices needs no text of its own here.
        for (const auto& [label, state] : states)
            if (state == filter.value) page.noMatchTitle = "Aucune annonce " + label.toLower();
        page.noMatch = "Rien dans cet état pour le moment.";
        if (filter.isSet()) listings = listings.only([&](const auto& each) { return isWithin(filter.value, each); });
    }
    // The rows are made last, after all filtering. wideRow and narrowRow must keep the same
    // signature, as the choice between them is one between two function pointers.
    page.rows = rowsOf(context, listings, {}, isWide ? wideRow : narrowRow);
    return page;
}
