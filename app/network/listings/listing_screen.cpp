/*
 * Builds the page of one listing: photos, price, facts, seller, and strips of related listings,
 * with buttons to call, write or order. openListing() pushes a ListingScreen holding only an id;
 * its state watches listingProvider for that id and, once there is data, passes the record through
 * content() and description() to the parts below. The seller card and the two strips watch further
 * providers of their own, so the listing shows before those have loaded. Between builds only the
 * gallery keeps state, namely its photos and the index of the one in view.
 */
#include "app/core/media_url.h"
#include "app/core/openers.h"
#include "app/kit/avatars.h"
#include "app/kit/badges.h"
#include "app/kit/cards.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/device_condition.h"
#include "app/kit/loading_effects.h"
#include "app/kit/photo_viewer.h"
#include "app/kit/photos.h"
#include "app/kit/popovers.h"
#include "app/kit/screen.h"
#include "app/network/listings/listing_options.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/listings.h"
#include "app/network/services/market.h"
#include "app/network/services/own_listings.h"
#include "app/network/services/shops.h"
#include "engine/views/pager.h"

// One listing, with all its details, and the buttons that lead to its seller.

namespace {

// The photos of a listing, one at a time. A tap shows them across the window.
struct ListingGallery {
    PublicationModel listing;
    class State;
};

// build() renews photos_ and corrects index_ before it makes any child, and the other methods read
// both fields without checking them. A new helper that indexes photos_ must likewise be called
// after those two steps.
class ListingGallery::State final : public ViewState<ListingGallery> {
    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const PublicationModel& listing = view().listing;
        photos_ = photosOf(listing);
        // Photos without a resolvable address go before anything is counted. The counts, the dots
        // and the viewer then agree, and addresses() may dereference each result without a test.
        photos_.removeIf([](const QString& path) { return !resolveMediaUrl(path); });
        // The list can shrink between builds while index_ stays: at index 4, a list cut to three
        // photos gives clamp(4, 0, 2) = 2. With no photos count() - 1 is -1, so the inner max
        // lifts the upper bound to 0, because std::clamp needs a lower bound no greater than the
        // upper one.
        index_ = std::clamp(index_, 0, std::max(count() - 1, 0));
        const View none = NetworkPhoto{.path = coverOf(listing), .radius = theme.cardRadius, .emptyIcon = "smartphone"};
        const View condition = conditionBadge(listing);
        // Pinning all four sides at 0 stretches the child over the whole stack, which lets the
        // veil cover the photo whatever its size.
        const auto whole = [](View child) -> View {
            return Pinned{.left = 0, .top = 0, .right = 0, .bottom = 0, .child = std::move(child)};
        };
        // The photo comes first and the rest is laid over it. Arrows and dots need at least two
        // photos; with none at all, the cover placeholder stands in for the pager.
        return AspectRatio{
            .child =
                Stack{{count() == 0 ? none : pager(),
                       isSoldOut(listing) ? whole(above(SoldOutVeil{theme.cardRadius})) : View{},
                       Pinned{.left = gap16, .top = gap12, .right = 64, .child = above(listingBadges(listing))},
                       condition ? View{Pinned{.left = gap16, .bottom = gap12, .child = above(condition)}} : View{},
                       count() > 1 ? turning(-1, theme) : View{}, count() > 1 ? turning(+1, theme) : View{},
                       count() > 1 ? dots() : View{}}}};
    }

    // Parts above the photo let clicks through to it.
    static View above(View child) { return Layer{.takesInput = false, .child = std::move(child)}; }

    View pager() {
        // A page change made in the pager comes back through onIndex to turnTo(), the same path
        // the arrows take, so the dots and arrows follow either way.
        return Pager{.index = index_,
                     .count = count(),
                     .page = [this](int index) { return photo(index); },
                     .onIndex = [this](int index) { turnTo(index); }};
    }

    // The index fits photos_ and the list from addresses() alike, since both have the same order
    // and length; that is how the viewer opens on the tapped photo. The spoken name counts from
    // one: index 1 of 5 reads "Photo 2 sur 5".
    View photo(int index) {
        const QString name = QString{"Photo %1 sur %2. Toucher pour agrandir"}.arg(index + 1).arg(count());
        const double radius = themeOf(context()).cardRadius;
        return Tap{.onTap = [this, index] { start(showGalleryViewer(context(), addresses(), index)); },
                   .spokenLabel = name,
                   .radius = radius,
                   .child = NetworkPhoto{.path = photos_[index], .radius = radius, .emptyIcon = "smartphone"}};
    }

    // Makes one arrow, with by being -1 for the left and +1 for the right; the sign picks icon,
    // label, side and step.
    View turning(int by, const Theme& theme) {
        // The tap action is given on condition that the target exists. With three photos, index 0
        // and by -1 give -1, and index 2 and by +1 give 3, so neither end of the row has a photo
        // to turn to.
        const View button = IconOnlyButton{
            .icon = by < 0 ? "chevron-left" : "chevron-right",
            .label = by < 0 ? "Photo précédente" : "Photo suivante",
            .look = ButtonLook::Secondary,
            .size = ButtonSize::Small,
            .isRound = true,
            .onTap = actionIf(index_ + by >= 0 && index_ + by < count(), [this, by] { turnTo(index_ + by); })};
        const View middle = Aligned{.x = by < 0 ? 0.0 : 1.0, .child = Layer{.child = button}};
        const double side = IconOnlyButton::side(ButtonSize::Small, theme);
        // Held as an optional so that both branches of the choices below share a type with
        // std::nullopt; a plain double there would not compile.
        const std::optional<double> edge = gap8;
        // One side only is pinned, with the other left unset, and the fixed width of the box does
        // the rest. Top and bottom at 0 make the strip as tall as the photo, leaving the button
        // room to be aligned within it.
        return Pinned{.left = by < 0 ? edge : std::nullopt,
                      .top = 0,
                      .right = by < 0 ? std::nullopt : edge,
                      .bottom = 0,
                      .child = Box{.width = side, .child = middle}};
    }

    View dots() {
        const PageDots dots{.count = count(),
                            .current = index_,
                            .spokenText = QString{"Photo %1 sur %2"}.arg(index_ + 1).arg(count()),
                            .isOnPhoto = true};
        return Pinned{
            .left = 0, .right = 0, .bottom = gap12, .child = above(Row{.along = Along::Center, .children = {dots}})};
    }

    QStringList addresses() const {
        QStringList addresses;
        for (const QString& path : photos_) addresses += *resolveMediaUrl(path);
        return addresses;
    }

    int count() const { return int(photos_.size()); }
    // Does not check the range: the arrows test it beforehand, and build() clamps index_ before
    // using it. The rebuild is what makes the new index visible, as index_ is a plain field.
    void turnTo(int index) {
        index_ = index;
        rebuild();
    }

    QStringList photos_;
    // Counts from zero and is kept when the listing changes, so it may be too high until the next
    // build() corrects it.
    int index_ = 0;
};

// --- what it costs, and what it is

View headline(const PublicationModel& listing, const Theme& theme) {
    // A wrapping line, so that badges which do not fit beside the price move to a row below. The
    // price is added first and each badge depends on its own condition, so several can stand
    // together.
    Wrap line{.gap = gap12, .rowGap = gap8};
    line.children.push_back(
        Text{priceText(listing),
             {.size = theme.text.huge, .weight = 700, .color = readableOn(theme.background, theme.accent)}});
    // The old price is read from prix without a test, so this branch relies on discountOf() giving
    // a value only when prix is set. A discount of 20 adds the struck amount and a badge reading
    // "-20%".
    if (const auto discount = discountOf(listing)) {
        line.children.push_back(Text{formatMoney(double(*listing.prix)), {.color = theme.mutedText, .isStruck = true}});
        line.children.push_back(AppBadge{.label = QString{"-%1%"}.arg(*discount), .variant = BadgeVariant::Primaire});
    }
    if (listing.venteFlash)
        line.children.push_back(AppBadge{.label = "Vente flash", .color = theme.accents.orange, .icon = "zap"});
    if (listing.negociable) line.children.push_back(AppBadge{.label = "Négociable", .variant = BadgeVariant::Contour});
    if (isSoldOut(listing)) line.children.push_back(AppBadge{.label = "Épuisé", .variant = BadgeVariant::Destructif});
    if (isHidden(listing)) line.children.push_back(AppBadge{.label = stateOf(listing), .icon = "eye-off"});
    return line;
}

View townAndDate(const PublicationModel& listing, const Theme& theme) {
    QStringList facts{townOf(listing), formatRelativeTime(dateOf(listing))};
    // Tests whether a number is known, not whether it is above zero: a known count of 0 is still
    // shown, while a missing engagement or a missing count adds nothing.
    if (const auto views = listing.engagement ? listing.engagement->vues : std::nullopt)
        facts += formatCountOf(*views, "vue");
    facts += publishedBy(listing);
    const TextStyle style{.size = theme.text.small, .color = theme.mutedText, .maxLines = 2};
    constexpr double around = 6;  // the heart takes clicks so far around it
    // The negative padding on three sides takes back the margin the heart adds for clicks, so a
    // larger target does not push the row apart. The text is expanded and yields the width the
    // heart needs.
    return Row{.gap = gap4,
               .children = {Icon{"map-pin", 14, theme.mutedText}, Expanded{Text{joinKnown(facts), style}},
                            Box{.padding = {0, -around, -around, -around}, .child = LikeButton{listing}}}};
}

using Fact = std::pair<QString, QString>;

// Lists every possible fact in display order, giving an empty text to those that are unknown or do
// not apply, and drops the empty ones at the end. To add a fact, add a pair that comes out empty
// when there is nothing to say.
std::vector<Fact> factsOf(const PublicationModel& listing) {
    // A missing product or device becomes a default record, so the rows below need no test for it
    // and their optional fields fall through to empty texts.
    const ProduitAnnonceModel product = listing.produit.value_or(ProduitAnnonceModel{});
    const AppareilAnnonceModel device = listing.appareil.value_or(AppareilAnnonceModel{});
    const QString sim = simText(device.typeSim.value_or(QString{}));
    const qint64 warranty = listing.garantieJours.value_or(0);
    // The total quantity decides whether the row appears, but the row shows what is left. A
    // listing of 5 with 1 left still shows 1, whereas a listing of a single piece has no such row.
    const bool areSeveral = listing.quantite > 1;
    std::vector<Fact> facts{
        {"État", conditionOf(listing)},
        {"Stockage", storageText(product.stockage, product.uniteStockage)},
        {"Couleur", product.couleur.value_or(QString{})},
        {"Batterie", device.batterie ? QString{"%1 %"}.arg(*device.batterie) : QString{}},
        {"SIM", sim.isEmpty() ? "" : joinKnown({sim, device.origineSim})},
        {"iCloud", icloudText(device.icloud.value_or(QString{}))},
        {"Pièces", device.toutOrigine ? "Tout d’origine" : ""},
        {"Garantie", warranty > 0 ? formatCountOf(warranty, "jour") : QString{}},
        {"Échange", listing.echangePossible ? "Possible" : ""},
        {"Livraison", listing.livraison ? "Proposée" : ""},
        {"Disponible", areSeveral ? formatCountOf(listing.quantiteDisponible, "pièce") : QString{}}};
    std::erase_if(facts, [](const Fact& fact) { return fact.second.isEmpty(); });
    return facts;
}

// Facts stand in pairs. When their number is odd, the last one has a line for itself.
View factTiles(const std::vector<Fact>& facts, const Theme& theme) {
    // The tile is spoken as one phrase, such as "Garantie : …", and its child texts are hidden
    // from speech so that label and value are not read a second time.
    const auto tile = [&theme](const Fact& fact) -> View {
        const View texts = Column{
            .gap = 2,
            .children = {Text{fact.first, {.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1}},
                         Text{fact.second, {.weight = 500, .maxLines = 2}}}};
        return Expanded{Spoken{.label = fact.first + " : " + fact.second,
                               .hidesChildText = true,
                               .child = Box{.padding = {gap12, gap8},
                                            .fill = theme.muted,
                                            .radius = theme.controlRadius,
                                            .child = Row{.children = {Expanded{texts}}}}}};
    };
    Column tiles{.gap = gap8};
    for (size_t i = 0; i < facts.size(); i += 2) {
        // Stretching across gives both tiles of a line the same height when one value wraps to a
        // second row.
        Row line{.gap = gap8, .across = Across::Stretch, .children = {tile(facts[i])}};
        if (i + 1 < facts.size()) line.children.push_back(tile(facts[i + 1]));
        tiles.children.push_back(line);
    }
    return tiles;
}

View flawList(const QStringList& flaws, const Theme& theme) {
    // The ink is worked out against the tinted fill rather than the page background, since the
    // icon stands on the fill. The fill must therefore be mixed first.
    const QColor fill = mixed(theme.accents.amber, theme.background, 0.12), ink = readableOn(fill, theme.accents.amber);
    Column lines{.gap = gap8};
    for (const QString& flaw : flaws)
        lines.children.push_back(
            Row{.gap = gap8,
                .across = Across::Start,
                .children = {Box{.padding = {0, 2, 0, 0}, .child = Icon{"triangle-alert", 16, ink}},
                             Expanded{Text{flaw}}}});
    return Box{.padding = gap12, .fill = fill, .radius = theme.controlRadius, .child = lines};
}

// --- who offers it

View reputation(const BoutiqueModel& shop, const QString& town, const Theme& theme) {
    const ShopFigures figures = figuresOf(shop);
    const TextStyle style{.size = theme.text.small, .color = theme.mutedText, .maxLines = 1};
    // Without reviews a rating means nothing, so the star and the figure are both left out and the
    // town stands alone. The second number, in brackets, is the count of reviews.
    const QString rated =
        figures.reviews > 0 ? QString{"%1 (%2)"}.arg(ratingText(figures.rating)).arg(figures.reviews) : QString{};
    return Row{.gap = gap4,
               .children = {figures.reviews > 0 ? View{Icon{"star", 14, theme.accents.amber}} : View{},
                            Shrinking{Text{joinKnown({rated, town}), style}}}};
}

// Needs a listing whose auteur is set, because build() reads the badges from it directly;
// description() makes the card on that condition. A seller without a shop gets a plain card, and
// one with a shop gets a card that opens it, with buttons beneath.
struct SellerCard {
    PublicationModel listing;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const ListingSeller seller = sellerOf(listing);
        const auto shop = listing.boutique ? listing.boutique->id : std::nullopt;
        // The shop page is asked for only when there is a shop id; otherwise an empty Loaded
        // stands in, and the code below can question page without a separate case.
        const Loaded<VitrineModel> page = shop ? context.watch(shopPageProvider, *shop) : Loaded<VitrineModel>{};
        const View name =
            Row{.gap = gap4,
                .children = {Shrinking{Text{seller.name, {.weight = 600, .maxLines = 1}}},
                             seller.isVerified ? View{VerifiedMark{VerifiedMark::Size::Entete}} : View{}}};
        // Until the page has data, a default shop is passed to reputation(), while the town comes
        // from the listing itself and need not wait.
        const View texts =
            Column{.gap = 2,
                   .children = {name, BadgeRow{listing.auteur->badges},
                                reputation(page.hasData() ? page->boutique : BoutiqueModel{}, seller.town, theme)}};
        const View head =
            Box{.padding = gap12,
                .child = Row{
                    .gap = gap12,
                    .children = {InitialsAvatar{.name = seller.name, .photo = seller.photo, .size = 44},
                                 Expanded{texts}, shop ? View{Icon{"chevron-right", 16, theme.mutedText}} : View{}}}};
        if (!shop) return BorderedCard{.padding = 0, .child = head};
        // Captures copies of the context, id and name, because a tap comes after build() has
        // returned and its locals are gone.
        const auto openIt = [context, shop, name = seller.name] { start(openShopPage(context, *shop, name)); };
        const AppButton look{
            .label = "Boutique", .look = ButtonLook::Outline, .icon = "store", .isWide = true, .onTap = openIt};
        Row buttons{.gap = gap8, .children = {Expanded{look}}};
        // Holds the place of the follow button at the height of a control while the page loads, so
        // the shop button does not change width when the data arrives.
        const View kept = PulsingPlaceholder{.height = theme.controlHeight, .radius = theme.controlRadius};
        // Nobody is offered to follow their own shop, and after a failed load there is no page to
        // give the button, so in both cases the shop button has the line to itself.
        if (!page.hasFailed() && !context.watch(readerProvider).ownsShop(*shop))
            buttons.children.push_back(Expanded{page.hasData() ? View{FollowButton{*page}} : kept});
        return BorderedCard{.padding = 0,
                            .child = Column{.children = {Tap{.onTap = openIt,
                                                             .spokenLabel = "Voir la boutique " + seller.name,
                                                             .radius = theme.cardRadius,
                                                             .child = head},
                                                         Box{.padding = {gap12, 0, gap12, gap12}, .child = buttons}}}};
    }
};

// --- where one goes on from here; nothing shows while there is nothing to offer

struct ShopListings {  // the others of the same shop
    PublicationModel listing;
    View build(Context& context) const {
        constexpr size_t mostShown = 8;
        const auto shop = listing.boutique ? listing.boutique->id : std::nullopt;
        if (!shop) return {};
        const auto& page = context.watch(shopPageProvider, *shop);
        const QString title = "Autres annonces de " + sellerOf(listing).name;
        // A failed load leaves the section out altogether, unlike SimilarListings, which offers a
        // retry; the skeleton appears only while loading.
        if (!page.hasData())
            return page.isLoading ? View{PageSection{{.title = title}, ListingStripSkeleton{}}} : View{};
        // Works on a copy, as the page belongs to the provider and is read by SellerCard too.
        std::vector<PublicationModel> others = page->publications;
        // This listing is taken out before the cut to mostShown. From nine publications including
        // this one, eight remain; cutting first would leave only seven.
        std::erase_if(others, [id = listing.id](const PublicationModel& each) { return each.id == id; });
        if (others.empty()) return {};
        if (others.size() > mostShown) others.resize(mostShown);
        return PageSection{{.title = title}, ListingStrip{others}};
    }
};

struct SimilarListings {  // of other shops
    PublicationModel listing;
    View build(Context& context) const {
        const LikenessSearch search = searchForAlike(listing);
        const auto& found = context.watch(similarListingsProvider, search);
        const auto section = [](View content) -> View {
            return PageSection{{.title = "Annonces similaires"}, std::move(content)};
        };
        // Data is tested before loading, so results already there stay on screen if a reload is
        // under way. An empty result shows no section, title included.
        if (found.hasData()) return found->empty() ? View{} : section(ListingStrip{*found});
        if (found.isLoading) return section(ListingStripSkeleton{});
        // The retry is built from the same search that was watched, so it reloads this entry and
        // not that of another listing.
        const auto retry = loadingAgain(context, similarListingsProvider, search);
        return section(SectionFailure{
            failureMessage(found.failure, "Les annonces similaires n’ont pas pu être chargées."), retry});
    }
};

// --- the whole

View section(const QString& title, View content, const Theme& theme) {
    return Column{.gap = gap8,
                  .children = {Text{title, {.size = theme.text.small, .weight = 600, .color = theme.mutedText}},
                               std::move(content)}};
}

// Puts the sections in their fixed order and skips those without content. Which ones appear
// depends on the kind: a batch shows its lines, a wanted listing neither facts nor flaws, and any
// other listing its facts.
View description(const PublicationModel& listing, const Theme& theme) {
    Column parts{.gap = gap16};
    const auto add = [&](const QString& title, View content) {
        parts.children.push_back(section(title, std::move(content), theme));
    };
    const QString text = listing.contenu.value_or(QString{}).trimmed();
    const QStringList flaws = isWanted(listing) ? QStringList{} : flawsOf(listing);
    // This assignment replaces the whole list of children, so it has to come before the first call
    // of add(); moved lower, it would wipe out the sections already added.
    parts.children = {
        Column{.gap = gap8,
               .children = {headline(listing, theme),
                            Text{listing.titre, {.size = theme.text.extraLarge, .weight = 600, .lineHeight = 1.25}},
                            townAndDate(listing, theme)}}};
    const std::vector<Fact> facts = factsOf(listing);
    if (isArrival(listing))
        add("Contenu du lot", LotLines{listing});
    else if (!isWanted(listing) && !facts.empty())
        add("Caractéristiques", factTiles(facts, theme));
    if (!flaws.isEmpty()) add("Défauts signalés", flawList(flaws, theme));
    // For a batch without lines, LotLines already shows this same text under "Contenu du lot", so
    // it is skipped here to avoid showing it twice.
    if (!text.isEmpty() && (!isArrival(listing) || !listing.lignes.empty()))
        add("Description", Text{text, {.lineHeight = 1.5}});
    if (listing.auteur) add("Le vendeur", SellerCard{listing});
    return parts;
}

// Side by side in a wide window, photos and texts each take an expanded half; in a narrow one
// ResponsiveColumns arranges them. The related strips come below both in either case.
View content(const Context& page, const PublicationModel& listing) {
    const View photos = ListingGallery{listing}, texts = description(listing, themeOf(page));
    const View itself =
        isWideLayout(page)
            ? View{Row{.gap = gap24, .across = Across::Start, .children = {Expanded{photos}, Expanded{texts}}}}
            : View{ResponsiveColumns{.children = {photos, texts}}};
    return PageBody{Column{.gap = gap24, .children = {itself, ShopListings{listing}, SimilarListings{listing}}}};
}

struct ListingScreen {
    qint64 id = 0;
    class State;
};

class ListingScreen::State final : public ViewState<ListingScreen> {
    // Gives the buttons for reaching the seller, in display order. The list is empty when the
    // listing has no auteur or belongs to the reader, and build() then shows no footer.
    std::vector<Action> sellerActions(const PublicationModel& listing) {
        const Reader& reader = context().watch(readerProvider);
        // This early return also covers the handlers below, which read auteur from their copy of
        // the listing without testing it again.
        if (!listing.auteur || reader.owns(listing)) return {};
        std::vector<Action> actions;
        const QString name = sellerOf(listing).name, phone = listing.auteur->telephone.value_or(QString{}).trimmed();
        const QString greeting =
            isWanted(listing) ? "Bonjour, je vous écris depuis Tolvi : j’ai le modèle que vous cherchez (« %1 »)."
                              : "Bonjour, je vous écris depuis Tolvi pour votre annonce « %1 ».";
        // The number was trimmed above, so one made only of spaces counts as missing and gets no
        // call button. The handler copies the name, number, greeting and listing, since it runs
        // after this method has ended.
        if (!phone.isEmpty())
            actions.push_back(
                {.label = "Appeler",
                 .icon = "phone",
                 .onTap = [=, this] { start(showContactSheet(context(), name, phone, greeting.arg(listing.titre))); },
                 .subtitle = "Appeler le vendeur"});
        // Exactly one button is the main one: ordering when the reader can order, otherwise this
        // one. Both places ask canOrder(), and a change to one has to be made in the other.
        actions.push_back(
            {.label = isWanted(listing) ? "J’ai ce modèle" : "Message",
             .icon = "message-circle",
             .onTap = [this,
                       listing] { start(writeTo(context(), listing.auteur->id, sellerOf(listing).name, listing.id)); },
             .subtitle = isWanted(listing) ? "Répondre : j’ai ce modèle" : "Envoyer un message au vendeur",
             .isMain = !reader.canOrder(listing)});
        if (reader.canOrder(listing))
            actions.push_back({.label = "Commander",
                               .icon = "shopping-cart",
                               .onTap = [this, listing] { start(orderListing(context(), listing)); },
                               .subtitle = "Passer une commande au vendeur",
                               .isMain = true});
        return actions;
    }

    // Until the record is there, a simple page shows progress or the failure with a retry.
    // Everything after that test may dereference listing.
    View build(Context& context) override {
        const char* title = "Annonce";
        const auto& listing = context.watch(listingProvider, view().id);
        const auto retry = loadingAgain(context, listingProvider, view().id);
        if (!listing.hasData())
            return RecordPage{
                .title = title,
                .sections = {whileLoading(loadStateOf(listing, "Cette annonce n’a pas pu être chargée."), retry)}};
        const std::vector<Action> actions = sellerActions(*listing);
        const std::function<void()> leave = [context] { popOrGoDashboard(context); };
        // Only words the menu label. It asks canChange(), while sellerActions() asks owns(), so
        // the label and the footer answer two separate questions about the reader.
        const bool isOwn = context.watch(readerProvider).canChange(*listing);
        // The callback given to the options pops this page, whereas the back button goes through
        // popOrGoDashboard().
        const std::vector<View> menu{
            ActionsMenuButton{listingOptions(context, *listing, [context] { popPage(context); }),
                              isOwn ? "Actions sur " + listing->titre : "Plus d’options"}};
        // Both layouts share the title, menu, body and actions and differ in the frame: a wrapping
        // footer under a limited width here, a top bar and a row of buttons below.
        if (isWideLayout(context))
            return HeaderPage{
                .header = PageHeader{.title = title, .onBack = leave, .actions = menu},
                .body = content(context, *listing),
                .footer = actions.empty()
                              ? View{}
                              : Wrap{.gap = gap8, .rowGap = gap8, .children = keepingFocus(buttonsFor(actions))},
                .maxWidth = widestPage};
        return Column{.children = {ScreenTopBar{.title = title, .onBack = leave, .actions = menu},
                                   Expanded{FootedPage{content(context, *listing),
                                                       actions.empty() ? View{} : buttonRow(buttonsFor(actions))}}}};
    }
};

}  // namespace

// Takes the context by value, since a coroutine copies such parameters into its frame and may
// resume after the caller's own context is gone. The task ends when pushPage() does.
Task<void> openListing(Context from, qint64 id) { co_await pushPage(from, ListingScreen{id}); }
