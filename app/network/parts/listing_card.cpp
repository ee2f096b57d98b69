#include "app/network/parts/listing_card.h"

#include "app/kit/avatars.h"
#include "app/kit/badges.h"
#include "app/kit/cards.h"
#include "app/kit/device_condition.h"
#include "app/kit/photos.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/network/parts/network_marks.h"
#include "app/network/services/listing_facts.h"
#include "app/openers/listings.h"
#include "engine/views/icon.h"
#include "engine/views/layer.h"
#include "engine/views/layout.h"

namespace {

// Readable on any photo.
struct PhotoBadge {
    QString label, icon = {};
    QColor (*ink)(const Theme& theme);

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QColor colour = readableOn(theme.card, ink(theme));
        const TextStyle style{
            .size = theme.text.extraSmall, .weight = 600, .color = colour, .maxLines = 1, .lineHeight = 1};
        return Box{.height = 22,
                   .padding = {gap8, 0},
                   .fill = faded(theme.card, 0.94),
                   .radius = 11,
                   .child = Row{.gap = gap4,
                                .children = {icon.isEmpty() ? View{} : Icon{icon, 12, colour}, Text{label, style}}}};
    }
};

QString factsOf(const PublicationModel& listing) {
    QStringList facts;
    if (const auto& product = listing.produit) facts += storageText(product->stockage, product->uniteStockage);
    if (const auto& device = listing.appareil) {
        if (device->batterie) facts += QString{"Batterie %1 %"}.arg(*device->batterie);
        if (device->toutOrigine) facts += "Tout d’origine";
        facts += simText(device->typeSim.value_or(QString{}));
    }
    facts.removeAll({});
    return facts.join(" · ");
}

QString spokenForm(const PublicationModel& listing) {
    const char* kind = isWanted(listing)    ? "Recherche"
                       : isArrival(listing) ? "Arrivage"
                       : listing.venteFlash ? "Vente flash"
                                            : "À vendre";
    return QStringList{kind, listing.titre, priceText(listing)}.join(". ") + (isSoldOut(listing) ? ". Épuisé" : "");
}

View photoOf(const PublicationModel& listing) {
    const View photo = Proportioned{.child = NetworkPhoto{.path = coverOf(listing), .emptyIcon = "smartphone"}};
    const View condition = conditionBadge(listing);
    return Layers{{photo, Pinned{.left = gap8, .top = gap8, .right = 48, .child = listingBadges(listing)},
                   condition ? View{Pinned{.left = gap8, .bottom = gap8, .child = condition}} : View{},
                   isSoldOut(listing)
                       ? View{Pinned{.left = 0, .top = 0, .right = 0, .bottom = 0, .child = SoldOutVeil{}}}
                       : View{},
                   Pinned{.top = 0, .right = 0, .child = Layer{.child = FavouriteButton{listing}}},
                   Pinned{.right = 0, .bottom = -gap12, .child = Layer{.child = LikeButton{listing, true}}}}};
}

View priceLine(const PublicationModel& listing, const Theme& theme) {
    const TextStyle before{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1, .isStruck = true};
    const View struck = discountOf(listing) ? View{Text{formatMoney(double(*listing.prix)), before}} : View{};
    const Text now{priceText(listing), {.size = theme.text.large, .weight = 700, .maxLines = 1}};
    return Row{.gap = gap8, .across = Across::Baseline, .children = {Shrinking{now, 1}, Shrinking{struck}}};
}

View sellerRow(const PublicationModel& listing, const Theme& theme) {
    const ListingSeller seller = sellerOf(listing);
    const TextStyle style{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1};
    const QString town = townOf(listing);
    const View name =
        Row{.gap = gap4,
            .children = {Shrinking{Text{seller.name, style}}, seller.isVerified ? View{VerifiedMark{}} : View{}}};
    return Row{.gap = gap4,
               .children = {InitialsAvatar{.name = seller.name, .photo = seller.photo, .size = 18, .letters = 1},
                            Expanded{name}, town.isEmpty() ? View{} : Icon{"map-pin", 12, theme.mutedText},
                            town.isEmpty() ? View{} : Shrinking{Text{town, style}}}};
}

}  // namespace

View ListingCard::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QString facts = factsOf(listing), flaws = flawsOf(listing).join(", ");
    const TextStyle small{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1};
    TextStyle warning = small;
    warning.color = readableOn(theme.card, theme.accents.amber);
    const View texts =
        Column{.gap = gap4,
               .across = Across::Stretch,
               .children = {priceLine(listing, theme), Text{listing.titre, {.weight = 500, .maxLines = 2}},
                            facts.isEmpty() ? View{} : Text{facts, small},
                            flaws.isEmpty() ? View{} : Text{flaws, warning}, sellerRow(listing, theme)}};
    return BorderedCard{
        .padding = gap8,
        .borderColor = isWanted(listing) ? theme.accents.sky : QColor{},
        .onTap = [context, id = listing.id] { start(openListing(context, id)); },
        .onLongPress = [context, listing = listing] { start(openListingOptions(context, listing)); },
        .spokenLabel = spokenForm(listing),
        .child = Column{.gap = gap12, .across = Across::Stretch, .children = {photoOf(listing), texts}}};
}

View listingBadges(const PublicationModel& listing) {
    Wrap badges{.gap = gap4, .rowGap = gap4};
    if (listing.venteFlash)
        badges.children.push_back(
            PhotoBadge{"Vente flash", "zap", [](const Theme& theme) { return theme.accents.orange; }});
    else if (isWanted(listing))
        badges.children.push_back(
            PhotoBadge{"Recherche", "search", [](const Theme& theme) { return theme.accents.sky; }});
    else if (isArrival(listing))
        badges.children.push_back(
            PhotoBadge{"Arrivage", "package-open", [](const Theme& theme) { return theme.accents.violet; }});
    if (const auto discount = discountOf(listing))
        badges.children.push_back(
            PhotoBadge{QString{"-%1%"}.arg(*discount), {}, [](const Theme& theme) { return theme.accents.rose; }});
    return badges;
}

View conditionBadge(const PublicationModel& listing) {
    const QString condition = conditionOf(listing);
    if (condition.isEmpty()) return {};
    return PhotoBadge{condition, {}, [](const Theme& theme) { return theme.foreground; }};
}

View SoldOutVeil::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View word = Box{.padding = {gap12, gap4},
                          .fill = theme.card,
                          .radius = 14,
                          .child = Text{"Épuisé", {.weight = 600, .maxLines = 1}}};
    return Box{.fill = faded(theme.foreground, 0.45), .child = Placed{.child = word}};
}
