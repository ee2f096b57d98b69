/*
 * Builds the search page around the feed choice that the feed also uses. The field, the brand
 * tiles and the ranked models all write to that choice, directly or through searchFor, and the
 * page is built again from it: results when there is a text to search, otherwise sections of
 * things worth looking up. Search::State adds the one thing kept locally, whether the focus is in
 * the field or in the recent searches, which decides if earlier searches are offered. Sections
 * load on their own through sectionOf, with a placeholder, a failure and a retry for each.
 */
#include <QApplication>

#include "app/core/openers.h"
#include "app/kit/avatars.h"
#include "app/kit/landmark.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"
#include "app/kit/search_field.h"
#include "app/network/market/market_parts.h"
#include "app/network/market/pages.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/market.h"
#include "app/network/services/recent_searches.h"

namespace {

// A failure is told in one muted line without a retry, as the search itself works without the
// history. While the history loads, or when it is empty, nothing is shown at all.
View recentSearches(Context& context) {
    const auto& searches = context.watch(recentSearchesProvider);
    if (searches.hasFailed())
        return Text{"Vos recherches récentes n’ont pas pu être relues.", {.color = themeOf(context).mutedText}};
    if (!searches.hasData() || searches->isEmpty()) return {};
    TileGroup rows;
    for (const QString& search : *searches) {
        const IconOnlyButton forget{.icon = "x",
                                    .label = "Oublier la recherche " + search,
                                    .size = ButtonSize::Small,
                                    .onTap = [context, search] { forgetSearch(context, search); }};
        // Keyed by the text of the search, not by its place, so that forgetting one row doesn't
        // hand its state to the row that moves up.
        rows.tiles.push_back(keyed(
            search, ActionTile{.icon = "history", .title = search, .trailing = forget, .onTap = [context, search] {
                                   searchFor(context, search);
                               }}));
    }
    return PageSection{{.title = "Recherches récentes",
                        .linkLabel = "Tout effacer",
                        .onLink = [context] { forgetAllSearches(context); }},
                       rows};
}

// Each kind of news from the network has a section of its own, so that one that fails doesn't hide the others.
template <class T>
View sectionOf(Context& context, const QString& title, const Loader<T>& loader, const QString& otherwise,
               const View& waiting, const std::function<View(const T&)>& content) {
    // What is known comes first: a section that has data keeps showing it while it is loaded again
    // or after a reload has failed. The placeholder and the failure are only for a section without
    // data. The content function is called before this returns, so callers may capture by
    // reference in it.
    const auto& known = context.watch(loader);
    const LoadState state = loadStateOf(known, otherwise);
    // The loader is captured by reference and used at a later tap, so it has to outlive the view.
    // The callers here pass the named providers, not temporaries.
    const auto retry = [context, &loader] { context.providers().invalidate(loader); };
    return PageSection{{.title = title},
                       known.hasData()   ? content(*known)
                       : state.isLoading ? waiting
                                         : View{SectionFailure{state.error, retry}}};
}

// A square with the brand's initial above its name. A tap narrows the shared choice to this brand,
// and the tile of the chosen brand is drawn in the accent colour.
struct BrandTile {
    MarqueCatalogue brand;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const auto narrow = [context, brand = brand] {
            // Read at the time of the tap and not at the build, so the other filters are kept as
            // they stand by then.
            FeedChoice next = context.read(feedChoiceProvider);
            // A brand takes the place of a typed text. With both, the listings would have to match
            // the two at once.
            next.text.clear();
            next.filter.marqueId = brand.id;
            next.filter.marqueNom = brand.nom;
            setFeedChoice(context, next);
        };
        const bool isChosen = context.watch(feedChoiceProvider).filter.marqueId == brand.id;
        const QColor fill = isChosen ? theme.accent : theme.muted, ink = isChosen ? theme.onAccent : theme.mutedText;
        // The side is known only once the grid has given the tile its width, hence the measuring.
        // The letter follows it: a tile 88 wide is 88 high, with a letter of size 22.
        const Measured mark{
            [=, radius = theme.cardRadius, initial = nameInitials(brand.nom).left(1)](Context&, QSizeF room) {
                const double side = room.width();
                const Text letter{initial, {.size = side / 4, .weight = 700, .color = ink}};
                return Box{.height = side, .fill = fill, .radius = radius, .child = Aligned{.child = letter}};
            }};
        const Text name{brand.nom, {.weight = isChosen ? 600 : 500, .maxLines = 1, .align = TextAlign::Center}};
        return Tap{.onTap = narrow,
                   .spokenLabel = "Chercher des " + brand.nom,
                   .isSelected = isChosen,
                   .hidesChildText = true,
                   .radius = theme.cardRadius,
                   .child = Box{.padding = {0, 0, 0, gap4}, .child = Column{.gap = gap4, .children = {mark, name}}}};
    }
};

// Used for the tiles and for their placeholders alike, so that the columns and gaps don't shift
// when the brands arrive.
View gridOf(std::vector<View> tiles) {
    return Grid{.columns = 3, .gap = gap12, .rowGap = gap12, .children = std::move(tiles)};
}

View brandTiles(const std::vector<MarqueCatalogue>& brands) {
    std::vector<View> tiles;
    // A brand whose count is unknown is taken as having one listing and is shown. Only a known
    // count of zero hides it.
    for (const MarqueCatalogue& brand : brands)
        if (brand.nombreAnnonces.value_or(1) > 0) tiles.push_back(keyed(quint64(brand.id), BrandTile{brand}));
    if (!tiles.empty()) return gridOf(std::move(tiles));
    // No tile can mean two things: an empty catalogue, told here, or a catalogue in which no brand
    // has a listing online, told below.
    if (brands.empty())
        return MessageState{.icon = "tag",
                            .title = "Aucune marque",
                            .message =
                                "Le catalogue est encore vide. Tapez directement le modèle cherché dans le champ "
                                "ci-dessus."};
    return MessageState{.icon = "tag",
                        .title = "Rien en ligne",
                        .message =
                            "Aucune marque n’a d’annonce en ce moment. Tapez le modèle cherché, ou revenez tout à "
                            "l’heure."};
}

// The number of a rank. The first three stand out.
struct Rank {
    int number;
    bool operator==(const Rank&) const = default;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        return Box{.width = 20,
                   .child = Text{
                       QString::number(number),
                       {.weight = 700, .color = number <= 3 ? theme.accent : theme.mutedText, .equalFigures = true}}};
    }
};

// The common row of the three lists: ranked shops, wanted models and open demands. Details, rating
// and the verified mark leave no gap when they are absent. The text inside is hidden from a screen
// reader, so spokenLabel has to say whatever matters in the row.
struct RankedRow {
    View leading;
    QString title, details;
    int weight = 500;
    bool isVerified = false;
    QString rating = {};
    std::function<void()> onTap;
    QString spokenLabel;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const View name = Row{.gap = gap4,
                              .children = {Shrinking{Text{title, {.weight = weight, .maxLines = 1}}},
                                           isVerified ? View{VerifiedMark{}} : View{}}};
        const View below = details.isEmpty()
                               ? View{}
                               : Text{details, {.size = theme.text.small, .color = theme.mutedText, .maxLines = 1}};
        const View stars =
            rating.isEmpty()
                ? View{}
                : Row{.gap = gap4, .children = {Icon{"star", 14, theme.accents.amber}, Text{rating, {.weight = 600}}}};
        // The corner radius comes from the RowLayout around the row, so a RankedRow has to stand
        // where one is provided, as in the TileGroups below.
        return Tap{.onTap = onTap,
                   .spokenLabel = spokenLabel,
                   .hidesChildText = true,
                   .radius = context.find<RowLayout>().radius,
                   .child = Box{.padding = {gap16, 10},
                                .child = Row{.gap = gap12,
                                             .children = {leading, Expanded{Column{.children = {name, below}}}, stars,
                                                          Icon{"chevron-right", 16, theme.mutedText}}}}};
    }
};

// Ranks follow the order in which the shops come; nothing is sorted here.
View rankedShops(const Context& context, const std::vector<BoutiqueModel>& shops) {
    if (shops.empty())
        return MessageState{.icon = "store",
                            .title = "Personne en tête pour le moment",
                            .message =
                                "Le classement se remplit avec les ventes conclues sur Tolvi et les avis reçus. Aucun "
                                "abonnement ne fait monter dedans."};
    TileGroup rows;
    for (const BoutiqueModel& shop : shops) {
        // Counted from the rows already there: with none the rank is 1, with two it is 3. This
        // holds as long as each shop adds exactly one row.
        const int rank = int(rows.tiles.size()) + 1;
        const ShopFigures figures = figuresOf(shop);
        const QString details = joinKnown(
            {shop.ville, formatCountOf(figures.sales, "vente"), formatCount(double(figures.reviews)) + " avis"});
        // A shop without reviews has no rating to show. Left empty, it drops both the star in the
        // row and the note in the spoken text.
        const QString rating = figures.reviews > 0 ? ratingText(figures.rating) : QString{};
        const View mark =
            Row{.gap = gap12,
                .children = {Rank{rank},
                             InitialsAvatar{.name = shop.nom, .photo = shop.logo.value_or(QString{}), .size = 36}}};
        // The row's own text is hidden from a screen reader, so rank, name, verification, details
        // and note are put together again here. A missing mark or rating is passed as an empty
        // string.
        const QString spoken =
            joinKnown({QString{"Numéro %1"}.arg(rank), shop.nom, shop.estVerifiee ? "vérifiée" : "", details,
                       rating.isEmpty() ? QString{} : "note " + rating + " sur 5", "Ouvrir la vitrine."},
                      ", ");
        rows.tiles.push_back(
            RankedRow{.leading = mark,
                      .title = shop.nom,
                      .details = details,
                      .weight = rank <= 3 ? 600 : 500,
                      .isVerified = shop.estVerifiee,
                      .rating = rating,
                      .onTap = [context, id = shop.id, name = shop.nom] { start(openShopPage(context, id, name)); },
                      .spokenLabel = spoken});
    }
    return rows;
}

// A tap on a model searches for it on this same page: the choice gets a text, and the results take
// the place of these sections. No other page is opened, unlike with searchOf.
View wantedModels(const Context& context, const std::vector<ModelePlusRecherche>& models) {
    if (models.empty())
        return MessageState{.icon = "search",
                            .title = "Rien à classer",
                            .message =
                                "Personne n’a encore cherché de modèle ce mois-ci. Le classement se remplira avec les "
                                "recherches du réseau."};
    TileGroup rows;
    for (const ModelePlusRecherche& each : models) {
        const int rank = int(rows.tiles.size()) + 1;
        const QString count = formatCountOf(each.recherches, "recherche");
        // The model and the count are filled in by a single call of arg, so that a "%3" inside a
        // model's name is not taken for the place of the count.
        rows.tiles.push_back(RankedRow{
            .leading = Rank{rank},
            .title = each.modele,
            .details = count,
            .onTap = [context, model = each.modele] { searchFor(context, model); },
            .spokenLabel = QString{"Numéro %1, %2, %3. Chercher ce modèle."}.arg(rank).arg(each.modele, count)});
    }
    return rows;
}

// These are listings and not a ranking, so the rows carry an icon instead of a number. A tap opens
// the demand itself and doesn't start a search.
View openDemands(const Context& context, const std::vector<PublicationModel>& listings) {
    if (listings.empty())
        return MessageState{.icon = "search",
                            .title = "Aucune demande en cours",
                            .message =
                                "Personne ne cherche publiquement de modèle en ce moment. Publiez la vôtre : le réseau "
                                "la verra."};
    TileGroup rows;
    for (const PublicationModel& listing : listings)
        rows.tiles.push_back(RankedRow{.leading = Icon{"search", 16, themeOf(context).mutedText},
                                       .title = listing.titre,
                                       .details = joinKnown({sellerOf(listing).name, townOf(listing)}),
                                       .onTap = [context, id = listing.id] { start(openListing(context, id)); },
                                       .spokenLabel = "Demande : " + listing.titre});
    return rows;
}

// What the page offers before anything is searched. The order of the children is the order on the
// page.
struct Discoveries {
    View build(Context& context) const {
        using Shops = std::vector<BoutiqueModel>;
        // Two sections are fed by the one trendsProvider, each with a part of its answer. They
        // therefore load and fail together, and a retry in either one loads both again.
        const auto trends = [&](const char* title, const char* otherwise, const auto& content) {
            return sectionOf<TendancesReseau>(context, title, trendsProvider, otherwise, ListSkeleton{8}, content);
        };
        return Column{
            .gap = gap24,
            .children = {
                sectionOf<std::vector<MarqueCatalogue>>(
                    context, "Marques", brandsProvider, "Les marques n’ont pas pu être chargées.",
                    gridOf(std::vector<View>(6, PulsingPlaceholder{.height = 88})), brandTiles),
                trends("Les plus recherchés", "Le classement n’a pas pu être chargé.",
                       [&](const TendancesReseau& trends) { return wantedModels(context, trends.plusRecherches); }),
                sectionOf<Shops>(context, "Boutiques en tête", topShopsProvider,
                                 "Les boutiques en tête n’ont pas pu être chargées.", ListSkeleton{5},
                                 [&](const Shops& shops) { return rankedShops(context, shops); }),
                trends("Ce que le réseau cherche", "Les demandes du réseau n’ont pas pu être chargées.",
                       [&](const TendancesReseau& trends) { return openDemands(context, trends.demandesOuvertes); })}};
    }
};

// Only the first listings stand here. The feed has all of them, since it is narrowed by the same choice.
View showAllInFeed(const Context& context, qint64 total, qint64 shown) {
    // With 57 listings in all and 20 shown, the button announces 57, the whole and not the 37 that
    // remain. With 20 of 20 there is nothing more to see and no button.
    if (total <= shown) return {};
    const AppButton all{.label = "Voir les " + formatCountOf(total, "annonce"),
                        .look = ButtonLook::Outline,
                        .trailingIcon = "chevron-right",
                        .onTap = wayTo(context, "/fil")};
    return Row{.along = Along::Center, .children = {all}};
}

// The listings for one choice. The choice is also the key of the load, so another choice has its
// own loading, failure and data.
struct Results {
    FeedChoice choice;

    View build(Context& context) const {
        const auto& feed = context.watch(feedProvider, choice);
        // The skeleton is only for a first load. Once there are listings, they stay in place while
        // they are fetched again.
        if (!feed.hasData() && feed.isLoading) return ListingGridSkeleton{};
        if (!feed.hasData())
            return loadFailure(failureMessage(feed.failure, "La recherche n’a pas pu aboutir."),
                               loadingAgain(context, feedProvider, choice));
        const QString text = searchedText(choice);
        // NothingFound gets the whole choice, because it has to tell whether the filters or the
        // text left nothing.
        if (feed->all->empty()) return NothingFound{choice};
        return Column{
            .gap = gap24,
            .children = {ListingRows{feed->all}, showAllInFeed(context, feed->page.total, std::ssize(*feed->all)),
                         StockHolders{text, true}}};
    }
};

struct Search {
    class State;
};

// Follows the focus of the whole application from opened to closed, and builds the page again when
// it enters or leaves the search.
class Search::State final : public ViewState<Search> {
    void opened() override {
        // A click on a recent search moves the focus out of the field, so watching the field alone
        // would take the list away under the pointer. The application's signal covers both places.
        focus_ = QObject::connect(qApp, &QApplication::focusChanged, [this](QWidget*, QWidget* now) {
            if (now) followFocus(*now);  // else it has gone to another program
        });
    }
    // The connection's function holds a bare pointer to this state and would be called after its
    // end if it were not cut here.
    void closed() override { QObject::disconnect(focus_); }

    // Earlier searches are offered while somebody is about to search. A click on one of them takes the focus there.
    void followFocus(const QWidget& now) {
        // The landmarks point at parts that may not be on the page, so each is asked whether it is
        // shown before its part is used.
        const auto holds = [&now](const Context& part) { return part.isShown() && part.part()->holds(now); };
        // The new value is stored and compared with the former one in a single step. Moving from
        // the field to the list is true to true and rebuilds nothing; leaving both is true to
        // false and does.
        if (const bool isUsed = holds(*field_) || holds(*recent_); std::exchange(isUsed_, isUsed) != isUsed) rebuild();
    }

    View build(Context& context) override {
        const FeedChoice& choice = context.watch(feedChoiceProvider);
        const View field = SearchField{.hint = "Chercher un modèle…",
                                       .text = choice.text,
                                       .followsText = true,
                                       .takesFocus = true,
                                       .delay = 400ms,
                                       .onChanged = [context](const QString& text) { searchFor(context, text); }};
        // The choice of a brand ends the search that the field was about to begin.
        const View fieldOfBrand = keyed(quint64(choice.filter.marqueId.value_or(0)), field);
        // Offered only with an empty field: with the first search under way, the room belongs to
        // the results.
        const View recent = isUsed_ && choice.text.isEmpty() ? recentSearches(context) : View{};
        // The text that counts here is the one searchedText draws from the choice, not the raw
        // text of the field. The same function names the model in Results.
        const View found = !searchedText(choice).isEmpty() ? View{Results{choice}} : Discoveries{};
        // The room at the sides is for the field's halo.
        const View head = Box{.padding = {gap4, gap8},
                              .fill = themeOf(context).background,
                              .child = Landmark{field_, Column{.children = {fieldOfBrand}}}};
        const View body =
            Column{.gap = gap16,
                   .children = {feedFilterChips(context), AnimatedHeight{.child = Landmark{recent_, recent}}, found}};
        const View column = Box{.width = 768, .child = StickyHeader{head, Box{.padding = {gap4, gap8}, .child = body}}};
        // Takes back the gap4 that the head and the body have at their sides, so that the halo has
        // its room and the content still lines up with the page. The three paddings go together.
        return Box{.padding = {-gap4, 0}, .child = Row{.along = Along::Center, .children = {column}}};
    }

    // Filled in by the Landmark views of the build and read by followFocus. They belong to the
    // state and so remain the same objects from one build to the next.
    const std::shared_ptr<Context> field_ = std::make_shared<Context>(), recent_ = std::make_shared<Context>();
    QMetaObject::Connection focus_;
    bool isUsed_ = false;
};

}  // namespace

View MarketSearchScreen::build(Context&) const {
    return MarketPage{.tab = MarketTab::Search,
                      .title = "Recherche",
                      .subtitle = "Qui publie un modèle, et qui l’a en stock.",
                      .body = PageBody{Search{}}};
}
