/*
 * Shows the shops of the network as a grid of cards with search fields above it. The fields write
 * into the shared shop search; the grid watches that search and asks the directory for it, so
 * typing leads to a new list without a call between the two. A narrow window puts the user's own
 * shops first and takes them out of the list below. Loading, failure, an empty network and a
 * search without result have views of their own.
 */
#include "app/core/my_shops.h"
#include "app/core/openers.h"
#include "app/kit/avatars.h"
#include "app/kit/chips.h"
#include "app/kit/list_page.h"
#include "app/kit/loading_effects.h"
#include "app/kit/search_field.h"
#include "app/network/market/market_parts.h"
#include "app/network/market/pages.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/market.h"

namespace {

using Shops = std::vector<BoutiqueModel>;

// Zero and one stay singular, as French has it: 0 gives "annonce", 2 gives "annonces".
QString counted(qint64 count, const QString& word) { return shortCount(count) + ' ' + word + (count > 1 ? "s" : ""); }

// A card in two shapes. The narrow one tells listings and followers in a line and has a follow
// button; the wide one has no such button, shows listings and sales side by side, and keeps its
// rating row even without reviews.
struct ShopCard {
    BoutiqueModel shop;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const ShopFigures figures = figuresOf(shop);
        const bool isWide = isWideLayout(context);
        const View name = Row{.gap = gap4,
                              .children = {Shrinking{Text{shop.nom, {.weight = 600, .maxLines = 1}}},
                                           shop.estVerifiee ? View{VerifiedMark{}} : View{}}};
        // Without an address, a wide card shows the country and a narrow one leaves the line out.
        // The spoken label gets the address itself, so the country isn't read out as if it were
        // known.
        const QString address = addressOf(shop), where = address.isEmpty() && isWide ? "Sénégal" : address;
        const TextStyle muted{.size = theme.text.small, .color = theme.mutedText, .maxLines = 2};
        const View head = Row{
            .gap = gap12,
            .children = {
                InitialsAvatar{.name = shop.nom, .photo = shop.logo.value_or(QString{}), .size = isWide ? 44.0 : 52.0},
                Expanded{Column{.children = {name, where.isEmpty() ? View{} : Text{where, muted}}}}}};
        // The id and name are copied into the handler, which can then run after this card value is
        // gone.
        return BorderedCard{
            .onTap = [context, id = shop.id, name = shop.nom] { start(openShopPage(context, id, name)); },
            .spokenLabel = spoken(figures, address),
            .child = Column{.gap = gap12,
                            .children = {head, isWide || figures.reviews > 0 ? rating(figures, theme) : View{},
                                         isWide ? sums(figures, theme) : line(figures, muted),
                                         isWide ? View{} : FollowButton{{.boutique = shop}}}}};
    }

private:
    QString spoken(const ShopFigures& figures, const QString& address) const {
        return joinKnown({"Ouvrir " + shop.nom, shop.estVerifiee ? "vérifiée" : "", address, told(figures),
                          figures.reviews > 0 ? ratingText(figures.rating) + " étoiles" : QString{}},
                         ", ");
    }
    static QString told(const ShopFigures& figures) {
        return counted(figures.listings, "annonce") + " · " + counted(figures.followers, "abonné");
    }
    static View line(const ShopFigures& figures, const TextStyle& style) { return Text{told(figures), style}; }

    static View rating(const ShopFigures& figures, const Theme& theme) {
        const QString reviews = "(" + formatCount(double(figures.reviews)) + " avis)";
        return Row{.gap = gap4,
                   .children = {Icon{"star", 16, theme.accent}, Text{ratingText(figures.rating), {.weight = 600}},
                                Text{reviews, {.size = theme.text.small, .color = theme.mutedText}}}};
    }
    static View sums(const ShopFigures& figures, const Theme& theme) {
        const auto sum = [&theme](qint64 count, const char* of) {
            return Expanded{Column{.children = {Text{formatCount(double(count)), {.weight = 600, .equalFigures = true}},
                                                Text{of, {.size = theme.text.small, .color = theme.mutedText}}}}};
        };
        return Box{.padding = {0, gap12, 0, 0},
                   .border = {theme.hairline, 1, Qt::TopEdge},
                   .child = Row{.children = {sum(figures.listings, "Annonces"), sum(figures.sales, "Ventes")}}};
    }
};

// Cards and skeletons go through the same grid, so the columns stay as they are when the list
// arrives.
View gridOf(std::vector<View> cards) {
    return Grid{.tileWidth = 240, .columns = 4, .gap = gap16, .rowGap = gap16, .children = std::move(cards)};
}

View cardsOf(const Shops& shops) {
    std::vector<View> cards;
    // Keyed by id, so a card stays tied to its shop when a search reorders or shortens the list.
    for (const BoutiqueModel& shop : shops) cards.push_back(keyed(quint64(shop.id), ShopCard{shop}));
    return gridOf(std::move(cards));
}

// The service gives only the first ones.
View others(const PageModel<BoutiqueModel>& shops, const Theme& theme) {
    // Compares with what the service gave, before the user's own shops are taken out: 20 given of
    // 57 shows the hint, 20 of 20 shows nothing.
    if (shops.total <= std::ssize(shops.elements)) return {};
    return Text{QString{"%1 boutiques sur %2. Cherchez un nom ou une ville pour voir les autres."}.arg(
                    formatCount(double(shops.elements.size())), formatCount(double(shops.total))),
                {.color = theme.mutedText, .align = TextAlign::Center}};
}

struct NetworkShops {
    Shops own;  // the user's own shops, which stand above the others already
    View build(Context& context) const {
        const ShopSearch& search = context.watch(shopSearchProvider);
        const auto& known = context.watch(directoryProvider, search);
        // Shops already known stay in view during a reload. The skeletons are for a first load,
        // the failure for a load that left no data.
        if (!known.hasData() && known.isLoading) return gridOf(std::vector<View>(8, CardSkeleton{.height = 170}));
        if (!known.hasData())
            return loadFailure(failureMessage(known.failure, "L’annuaire n’a pas pu être chargé."),
                               loadingAgain(context, directoryProvider, search));
        // A copy, because the provider's list must stay whole: others() counts it below.
        Shops shops = known->elements;
        std::erase_if(shops, [this](const BoutiqueModel& shop) {
            return std::ranges::find(own, shop.id, &BoutiqueModel::id) != own.end();
        });
        if (!shops.empty()) return Column{.gap = gap16, .children = {cardsOf(shops), others(*known, themeOf(context))}};
        // A search equal to the default asks for no name or town, so advice to try another would
        // make no sense.
        if (search == ShopSearch{})
            return MessageState{
                .icon = "store", .title = "Aucune boutique", .message = "Les boutiques du réseau apparaîtront ici."};
        return MessageState{.icon = "store",
                            .title = "Aucune boutique trouvée",
                            .message = "Essayez un autre nom, ou une autre ville."};
    }
};

View searchFields(const Context& page) {
    const auto field = [&page](const char* hint, QString ShopSearch::*part) {
        const Chosen<QString> text = chosenIn(page, shopSearchProvider, part);
        return SearchField{.hint = hint, .text = text.value, .delay = 400ms, .onChanged = text.set};
    };
    if (!isWideLayout(page)) {  // the town was typed in a wide one
        const Chosen<QString> town = chosenIn(page, shopSearchProvider, &ShopSearch::town);
        // The town has no field in this layout but still narrows the list, so it stays visible as
        // a chip that clears it.
        const View chip = town.isSet() ? View{RemovableChip{town.value, [town] { town.set({}); }}} : View{};
        return Column{.gap = gap12,
                      .children = {field("Chercher une boutique…", &ShopSearch::name), Row{.children = {chip}}}};
    }
    return Row{.gap = gap12,
               .children = {Expanded{field("Nom de la boutique", &ShopSearch::name)},
                            Box{.width = 200, .child = field("Ville", &ShopSearch::town)}}};
}

// Without a search, users find their own shops first.
View narrowDirectory(Context& context) {
    const auto& mine = context.watch(myShopsProvider);
    // A name made of spaces counts as no search.
    const bool isSearching = !context.watch(shopSearchProvider).name.trimmed().isEmpty();
    // Empty while the shops load, after a failure without data, for a user without a shop and
    // during a search; these cases end in the plain network list.
    const Shops own = mine.hasData() && !isSearching ? *mine : Shops{};
    if (own.empty()) return NetworkShops{};
    // The same shops go to both parts: shown above, and taken out of the network below.
    return Column{.gap = gap24,
                  .children = {PageSection{{.title = "Ma boutique"}, cardsOf(own)},
                               PageSection{{.title = "Le réseau"}, NetworkShops{own}}}};
}

}  // namespace

// The user's own shops stand apart in the narrow layout; in the wide one they keep their place
// among the others.
View ShopDirectoryScreen::build(Context& context) const {
    const bool isWide = isWideLayout(context);
    const View shops = isWide ? View{NetworkShops{}} : narrowDirectory(context);
    const char* why =
        "Classées par note et par volume de ventes. Une boutique vérifiée a fourni ses justificatifs à "
        "l’administration Tolvi.";
    return MarketPage{.tab = MarketTab::Shops,
                      .title = isWide ? "Boutiques du réseau" : "Boutiques",
                      .subtitle = isWide ? why : "",
                      .body = PageBody{Column{.gap = gap16, .children = {searchFields(context), shops}}}};
}
