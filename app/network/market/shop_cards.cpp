/*
 * Shows other shops in two places: who has a model in stock, and whom to follow. NothingFound
 * decides what stands in for missing listings from the number of filters and the searched text,
 * and hands over to StockHolders when there is a text to look for. StockHolders then either adds
 * to a list of listings or to a message above it, or replaces them with a message and a way to ask
 * the network. Names and taps go through shared helpers, so a shop looks and opens alike in both
 * kinds of card.
 */
#include "app/core/openers.h"
#include "app/kit/avatars.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/screen.h"
#include "app/network/market/market_parts.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/market.h"
#include "app/network/services/shops.h"

namespace {

// Only the id and the name are copied into the function, which may be called long after the shop
// it was made from is gone.
std::function<void()> openerOf(const Context& context, const BoutiqueModel& shop) {
    return [context, id = shop.id, name = shop.nom] { start(openShopPage(context, id, name)); };
}

// The name gives way when room is short, so the verified mark beside it stays visible.
View nameOf(const BoutiqueModel& shop, const TextStyle& style) {
    return Row{.gap = gap4,
               .children = {Shrinking{Text{shop.nom, style}}, shop.estVerifiee ? View{VerifiedMark{}} : View{}}};
}

// The shop's page is loaded first, since only it tells who owns the shop.
Task<void> writeToOwner(Context from, BoutiqueModel shop) {
    // Both parameters are copies, as the wait outlasts the tap. Without a page nothing more
    // happens here; a page without an owner ends in the toast below.
    const auto page = co_await awaitForTap(from, from.providers().load(shopPageProvider, shop.id));
    if (page && page->proprietaire)
        co_await writeTo(from, page->proprietaire->id, shop.nom);
    else if (page)
        showToast(from, {.title = "Cette boutique n’a pas de compte joignable.", .isFailure = true});
}

struct HolderCard {
    StockHolderRow holder;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const BoutiqueModel& shop = holder.boutique;
        // An empty text becomes an empty view and not an empty line, so a shop without an address
        // has no hole in its card.
        const auto muted = [&theme](const QString& text, int lines) {
            const TextStyle style{.size = theme.text.small, .color = theme.mutedText, .maxLines = lines};
            return text.isEmpty() ? View{} : View{Text{text, style}};
        };
        const View texts = Column{.children = {nameOf(shop, {.weight = 600, .maxLines = 1}), muted(addressOf(shop), 1),
                                               muted(holder.modeles.join(" · "), 4)}};
        const View head =
            Tap{.onTap = openerOf(context, shop),
                .spokenLabel = "Voir la boutique " + shop.nom,
                .radius = theme.controlRadius,
                .child = Row{
                    .gap = gap12,
                    .children = {InitialsAvatar{.name = shop.nom, .photo = shop.logo.value_or(QString{}), .size = 44},
                                 Expanded{texts}, Icon{"chevron-right", 16, theme.mutedText}}}};
        // The message button is there for every holder, since whether there is an owner to write
        // to is known only after the tap.
        std::vector<AppButton> buttons{{.label = "Message",
                                        .icon = "message-circle",
                                        .spokenLabel = "Envoyer un message à " + shop.nom,
                                        .onTap = [context, shop] { start(writeToOwner(context, shop)); }}};
        // The number may be absent or consist of blanks. Both come out empty here, and then there
        // is no call button.
        const QString phone = shop.telephone.value_or(QString{}).trimmed();
        if (!phone.isEmpty())
            buttons.push_back(
                {.label = "Appeler",
                 .look = ButtonLook::Outline,
                 .icon = "phone",
                 .spokenLabel = "Appeler " + shop.nom,
                 .onTap = [context, name = shop.nom, phone] { start(showContactSheet(context, name, phone)); }});
        return BorderedCard{.padding = gap12, .child = Column{.gap = gap12, .children = {head, buttonRow(buttons)}}};
    }
};

// The verb follows the number: "l’a" for 1, "l’ont" for 3. The count is at least 1, as
// StockHolders asks for this text only when it has holders.
QString holdersText(size_t count, bool areListingsFound) {
    const QString shops = formatCountOf(count, "boutique") + (count > 1 ? " l’ont" : " l’a");
    return areListingsFound ? shops + " aussi en stock" : "Personne ne l’a publié, mais " + shops + " en stock.";
}

}  // namespace

View StockHolders::build(Context& context) const {
    const auto& holders = context.watch(stockHoldersProvider, model);
    const bool areAny = holders.hasData() && !holders->empty();
    // Below listings the holders are an extra, so a load under way, a failure or an empty answer
    // shows nothing. From here on, either there are holders or there are no listings, and in the
    // second case the reader is told how things stand.
    if (areListingsFound && !areAny) return {};

    Column column{.gap = gap12};
    const auto add = [&column](View view) { column.children.push_back(std::move(view)); };
    const Theme& theme = themeOf(context);
    const TextStyle centred{.color = theme.mutedText, .align = TextAlign::Center};
    if (!areListingsFound) {
        add(Box{.padding = {0, gap24, 0, 0},
                .child = Row{.along = Along::Center, .children = {Icon{"search", 40, theme.mutedText}}}});
        add(Text{"Aucune annonce pour « " + model + " »",
                 {.size = theme.text.large, .weight = 600, .align = TextAlign::Center}});
    }
    // Holders already known win over a new load or its failure. The three branches after this one
    // are reached only without listings, because of the early return above.
    if (areAny)
        add(areListingsFound ? View{SectionTitleRow{.title = holdersText(holders->size(), true)}}
                             : View{Text{holdersText(holders->size(), false), centred}});
    else if (holders.hasData())
        add(Text{"Personne ne l’a publié ni en stock pour le moment.", centred});
    else if (holders.isLoading)
        add(ListingStripSkeleton{});
    else
        add(loadFailure(failureMessage(holders.failure, "Impossible de savoir qui l’a en stock."),
                        loadingAgain(context, stockHoldersProvider, model)));
    // Keyed by the shop, so a card keeps its identity when the list is loaded again in another
    // order.
    if (areAny)
        for (const StockHolderRow& holder : *holders) add(keyed(quint64(holder.boutique.id), HolderCard{holder}));
    // Asking the network is the main way forward when nobody has the model. When some shop has it,
    // writing to that shop comes first and the button steps back to an outline. It is empty for a
    // reader who may not publish.
    if (!areListingsFound)
        add(Row{.along = Along::Center,
                .children = {wishButton(context, model, areAny ? ButtonLook::Outline : ButtonLook::Primary)}});
    return column;
}

// Without filters, a text leads to the holders of the model and no text to a message about a quiet
// network. With filters, they are named as the likely cause, and a text adds its holders below.
View NothingFound::build(Context& context) const {
    const QString text = searchedText(choice);
    // Several kinds count as one filter, since removing one of them would let less through, not
    // more. Three kinds and a brand make 4 restrictions, less 2 other kinds, so 2 filters are
    // told. The subtraction is unsigned and relies on restrictionsOf counting each chosen kind.
    const size_t otherKinds = choice.kinds.empty() ? 0 : choice.kinds.size() - 1;  // each of them lets more pass
    const size_t count = restrictionsOf(choice).size() - otherKinds;
    if (!count && !text.isEmpty()) return StockHolders{text};
    if (!count)
        return MessageState{.icon = "newspaper",
                            .title = "Aucune annonce",
                            .message =
                                "Le réseau n’a rien publié pour le moment. Revenez dans la journée : les "
                                "arrivages tombent souvent le matin."};
    const QString several =
        QString{"Vos %1 filtres ne laissent passer aucune annonce. En retirer un ou deux suffit souvent."}.arg(count);
    const View narrowed = MessageState{
        .icon = "funnel-x",
        .title = "Rien avec ces filtres",
        .message = count == 1 ? "Ce filtre ne laisse passer aucune annonce du moment." : several,
        .actions = {AppButton{.label = "Élargir",
                              .look = ButtonLook::Outline,
                              .onTap = [context, choice = choice] { setFeedChoice(context, withoutFilters(choice)); }},
                    text.isEmpty() ? View{} : wishButton(context, text, ButtonLook::Outline)}};
    if (text.isEmpty()) return narrowed;
    // Passed as true although no listing was found: the message above already says so and offers
    // to publish a wish, and true keeps StockHolders from repeating both. It then shows its cards
    // when there are holders, and otherwise nothing.
    return Column{.gap = gap24, .children = {narrowed, StockHolders{text, true}}};
}

namespace {

// A narrow card for the sideways row. The follow button stands outside the tap that opens the
// shop, so that following doesn't open it.
struct SuggestedShop {
    BoutiqueModel shop;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const ShopFigures figures = figuresOf(shop);
        QString facts = formatCountOf(figures.listings, "annonce");
        // An average means nothing without reviews, so a shop with none shows its number of
        // listings alone.
        if (figures.reviews > 0) facts += " · ★ " + ratingText(figures.rating);
        const View texts =
            Column{.gap = 2,
                   .across = Across::Center,
                   .children = {
                       InitialsAvatar{.name = shop.nom, .photo = shop.logo.value_or(QString{}), .size = 56},
                       nameOf(shop, {.weight = 600, .maxLines = 2, .align = TextAlign::Center}),
                       Text{facts, {.size = theme.text.small, .color = theme.mutedText, .align = TextAlign::Center}}}};
        const View head = Tap{.onTap = openerOf(context, shop),
                              .spokenLabel = "Voir la boutique " + shop.nom,
                              .radius = theme.controlRadius,
                              .child = Row{.along = Along::Center, .children = {Shrinking{texts}}}};
        return Box{.width = 168,
                   .child = BorderedCard{.padding = gap12,
                                         .child = Column{.gap = gap12,
                                                         .along = Along::Spread,
                                                         .children = {head, FollowButton{{.boutique = shop}, true}}}}};
    }
};

}  // namespace

View ShopsToFollow::build(Context& context) const {
    const auto& shops = context.watch(suggestedShopsProvider);
    const Theme& theme = themeOf(context);
    View content;
    // A shelf with its title stands around the placeholder and the failure as well. Shops that
    // were loaded before stay visible during a reload.
    if (!shops.hasData() && shops.isLoading) {
        content = ListingStripSkeleton{};
    } else if (!shops.hasData()) {
        content = SectionFailure{failureMessage(shops.failure, "Les boutiques à suivre ne se sont pas chargées."),
                                 loadingAgain(context, suggestedShopsProvider)};
    } else {
        // Leaves before the shelf is made, so that no title is left above an empty row.
        if (shops->empty()) return {};
        // The cards are stretched to the height of the tallest, for instance one with a name on
        // two lines. Each spreads its column over that height, which brings the follow buttons
        // onto one line.
        Row cards{.gap = gap12, .across = Across::Stretch};
        for (const BoutiqueModel& shop : *shops) cards.children.push_back(keyed(quint64(shop.id), SuggestedShop{shop}));
        content = Scroll{.direction = Qt::Horizontal, .child = cards};
    }
    // No onAll is given, so the shelf has no "Voir tout" pill.
    return MarketShelf{.title = "Boutiques à suivre",
                       .subtitle = "Leurs arrivages remonteront dans votre fil",
                       .icon = "store",
                       .color = theme.accent,
                       .isTinted = true,
                       .content = content};
}
