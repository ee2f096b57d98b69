/*
 * Turns one PublicationModel into a card for a list, and supplies the badges, veil and batch lines
 * that such cards are made of. ListingCard and ArrivalCard each build a photo and a column of
 * texts, then pass both through openingCard, which adds the tap, the long press and the padding.
 * The helpers between them return an empty string, View or vector when the listing lacks a fact,
 * and the caller then leaves that piece out. Nothing is remembered between builds: what is shown
 * comes from the listing, the theme and, for an arrival, the width at hand.
 */
#include "app/core/openers.h"
#include "app/kit/avatars.h"
#include "app/kit/device_condition.h"
#include "app/kit/photos.h"
#include "app/kit/screen.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/listing_facts.h"

namespace {

// A badge that can be read on any photo.
struct PhotoBadge {
    QString label, icon = {};
    // A function rather than a colour, because a badge is made before any theme is at hand; build
    // asks it once the context is known. As a plain function pointer it takes only lambdas without
    // captures.
    QColor (*ink)(const Theme& theme);

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // The accent is fitted to the card colour, which the nearly opaque fill below brings with
        // it, so legibility does not hang on the photo behind.
        const QColor colour = readableOn(theme.card, ink(theme));
        const TextStyle style{
            .size = theme.text.extraSmall, .weight = 600, .color = colour, .maxLines = 1, .lineHeight = 1};
        // The radius is half the height, which gives fully round ends; change the two together.
        return Box{.height = 22,
                   .padding = {gap8, 0},
                   .fill = faded(theme.card, 0.94),
                   .radius = 11,
                   .child = Row{.gap = gap4,
                                .children = {icon.isEmpty() ? View{} : Icon{icon, 12, colour}, Text{label, style}}}};
    }
};

View flashBadge() {
    return PhotoBadge{"Vente flash", "zap", [](const Theme& theme) { return theme.accents.orange; }};
}
View arrivalBadge() {
    return PhotoBadge{"Arrivage", "package-open", [](const Theme& theme) { return theme.accents.violet; }};
}

// The order of the tests is the order on the card: storage, battery, origin, SIM. A listing with
// neither product nor device gives an empty list, and ListingCard drops the line when the joined
// text is empty.
QString factsOf(const PublicationModel& listing) {
    QStringList facts;
    if (const auto& product = listing.produit) facts += storageText(product->stockage, product->uniteStockage);
    if (const auto& device = listing.appareil) {
        if (device->batterie) facts += QString{"Batterie %1 %"}.arg(*device->batterie);
        if (device->toutOrigine) facts += "Tout d’origine";
        facts += simText(device->typeSim.value_or(QString{}));
    }
    return joinKnown(facts);
}

// Faults come first and the iCloud lock last. Only the state "on" adds a warning; any other value,
// or none, is passed over in silence.
QString warningsOf(const PublicationModel& listing) {
    if (!listing.appareil) return {};
    QStringList warnings = listing.appareil->defauts;
    if (listing.appareil->icloud == u"on") warnings += icloudText("on");
    return warnings.join(", ");
}

// One sentence for a screen reader, such as "À vendre", the title and the price, parted by full
// stops, with "Épuisé" at the end when sold out. The first test that holds names the kind, so an
// arrival in a flash sale is spoken as "Arrivage", whereas listingBadges looks at the flash sale
// first.
QString spokenForm(const PublicationModel& listing) {
    const char* kind = isWanted(listing)    ? "Recherche"
                       : isArrival(listing) ? "Arrivage"
                       : listing.venteFlash ? "Vente flash"
                                            : "À vendre";
    return QStringList{kind, listing.titre, priceText(listing)}.join(". ") + (isSoldOut(listing) ? ". Épuisé" : "");
}

View coverOn(const PublicationModel& listing, double ratio, const Theme& theme) {
    return AspectRatio{
        .ratio = ratio,
        .child = NetworkPhoto{.path = coverOf(listing), .radius = theme.controlRadius, .emptyIcon = "smartphone"}};
}

// The veil comes after the badges and before the two buttons in the stack. The badges stop 48
// short of the right edge to leave the corner to the favourite button. The like button hangs below
// the photo by gap12, the same gap that photoAbove leaves before the texts, so changing one means
// checking the other.
View photoOf(const PublicationModel& listing, const Theme& theme) {
    const View condition = conditionBadge(listing);
    const View veil = SoldOutVeil{theme.controlRadius};
    return Stack{
        {coverOn(listing, 1, theme), Pinned{.left = gap8, .top = gap8, .right = 48, .child = listingBadges(listing)},
         condition ? View{Pinned{.left = gap8, .bottom = gap8, .child = condition}} : View{},
         isSoldOut(listing) ? View{Pinned{.left = 0, .top = 0, .right = 0, .bottom = 0, .child = veil}} : View{},
         Pinned{.top = 0, .right = 0, .child = FavouriteButton{listing}},
         Pinned{.right = 0, .bottom = -gap12, .child = LikeButton{listing, true}}}};
}

// The amount shown is priceOf, and the listing's own prix is struck out beside it when there is a
// discount. That dereference relies on discountOf having a value only where prix is set. For a
// wanted listing "Budget" stands in front, hence the lower-case "à discuter" after it.
View priceLine(const PublicationModel& listing, const Theme& theme) {
    const TextStyle small{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1};
    TextStyle before = small;
    before.isStruck = true;
    const auto price = priceOf(listing);
    const QString amount = price ? formatMoney(double(*price)) : isWanted(listing) ? "à discuter" : "À discuter";
    const View struck = discountOf(listing) ? View{Text{formatMoney(double(*listing.prix)), before}} : View{};
    return Row{.gap = gap8,
               .across = Across::Baseline,
               .children = {isWanted(listing) ? View{Text{"Budget", small}} : View{},
                            Shrinking{Text{amount, {.size = theme.text.large, .weight = 700, .maxLines = 1}}, 1},
                            Shrinking{struck}}};
}

// The name takes all the spare width, which pushes the views of atEnd to the right edge: the town
// on a ListingCard, the lowest price on an ArrivalCard. Both may be empty vectors, and the row
// then ends with the name.
View sellerRow(const PublicationModel& listing, const Theme& theme, const std::vector<View>& atEnd) {
    const ListingSeller seller = sellerOf(listing);
    const TextStyle style{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1};
    const View name =
        Row{.gap = gap4,
            .children = {Shrinking{Text{seller.name, style}}, seller.isVerified ? View{VerifiedMark{}} : View{}}};
    Row row{.gap = gap4, .children = {MiniAvatar{seller.name, seller.photo}, Expanded{name}}};
    std::ranges::copy(atEnd, std::back_inserter(row.children));
    return row;
}

std::vector<View> townOn(const PublicationModel& listing, const Theme& theme) {
    const QString town = townOf(listing);
    const TextStyle style{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1};
    if (town.isEmpty()) return {};
    return {Icon{"map-pin", 12, theme.mutedText}, Shrinking{Text{town, style}}};
}

std::vector<View> leastPrice(const PublicationModel& listing, const Theme& theme) {
    const auto price = priceOf(listing);
    if (!price) return {};
    return {Text{"dès", {.size = theme.text.extraSmall, .color = theme.mutedText}},
            Text{formatMoney(double(*price)), {.weight = 700, .maxLines = 1}}};
}

// Takes a card that already has its border and spoken label, and fills in the rest. The callbacks
// run long after build has returned, so they hold copies: the tap needs just the id, while the
// options need the whole listing.
View openingCard(const Context& context, const PublicationModel& listing, BorderedCard card, View content) {
    card.padding = gap8;
    card.onTap = [context, id = listing.id] { start(openListing(context, id)); };
    card.onLongPress = [context, listing] { start(openListingOptions(context, listing)); };
    card.child = std::move(content);
    return card;
}

View photoAbove(const View& photo, const View& texts) { return Column{.gap = gap12, .children = {photo, texts}}; }

// In a wide card the photo stands beside the texts, since it would fill the window otherwise.
View besideOrAbove(const View& photo, const View& texts) {
    // The width is known only at layout, so the choice is made in a callback that keeps its own
    // copies of both views. At 479 the photo goes on top; from 480 it is 240 wide, and an
    // arrival's 4:3 photo is then 180 high.
    return Measured{[photo, texts](Context&, QSizeF room) -> View {
        if (room.width() < 480) return photoAbove(photo, texts);
        return Row{.gap = gap16, .children = {Box{.width = 240, .child = photo}, Expanded{texts}}};
    }};
}

}  // namespace

View ListingCard::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QString facts = factsOf(listing), warnings = warningsOf(listing);
    const TextStyle small{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1};
    TextStyle warning = small;
    warning.color = readableOn(theme.card, theme.accents.amber);
    const View texts =
        Column{.gap = gap4,
               .children = {priceLine(listing, theme), Text{listing.titre, {.weight = 500, .maxLines = 2}},
                            facts.isEmpty() ? View{} : Text{facts, small},
                            warnings.isEmpty() ? View{} : Text{warnings, warning},
                            sellerRow(listing, theme, townOn(listing, theme))}};
    // A wanted listing is edged in sky, the accent of its badge. Otherwise the colour is an
    // invalid QColor, which names no colour of its own to BorderedCard.
    const QColor border = isWanted(listing) ? theme.accents.sky : QColor{};
    return openingCard(context, listing, {.borderColor = border, .spokenLabel = spokenForm(listing)},
                       photoAbove(photoOf(listing, theme), texts));
}

View ArrivalCard::build(Context& context) const {
    constexpr int mostLines = 6;
    const Theme& theme = themeOf(context);
    const View badges =
        Wrap{.gap = gap4, .rowGap = gap4, .children = {arrivalBadge(), listing.venteFlash ? flashBadge() : View{}}};
    // The ratio is written 4.0 / 3 because 4 / 3 in integers would be 1, a square.
    const View photo =
        Stack{{coverOn(listing, 4.0 / 3, theme), Pinned{.left = gap8, .top = gap8, .right = 48, .child = badges},
               Pinned{.top = 0, .right = 0, .child = FavouriteButton{listing}}}};
    const View texts =
        Column{.gap = gap8,
               .children = {Text{listing.titre, {.weight = 500, .maxLines = 2}}, LotLines{listing, mostLines},
                            sellerRow(listing, theme, leastPrice(listing, theme))}};
    return openingCard(context, listing,
                       {.borderColor = theme.accents.violet, .spokenLabel = "Arrivage. " + listing.titre},
                       besideOrAbove(photo, texts));
}

// At most one badge tells the kind, and a flash sale wins over the others. The discount is tested
// apart, so a flash sale at 10 percent off carries both "Vente flash" and "-10%". In that pattern
// the last percent sign has no digit after it, so arg leaves it as it is.
View listingBadges(const PublicationModel& listing) {
    Wrap badges{.gap = gap4, .rowGap = gap4};
    if (listing.venteFlash)
        badges.children.push_back(flashBadge());
    else if (isWanted(listing))
        badges.children.push_back(
            PhotoBadge{"Recherche", "search", [](const Theme& theme) { return theme.accents.sky; }});
    else if (isArrival(listing))
        badges.children.push_back(arrivalBadge());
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

// The radius has to be that of the photo beneath, or the dark layer and the photo would differ at
// the corners; photoOf passes theme.controlRadius to both.
View SoldOutVeil::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View word = Box{.padding = {gap12, gap4},
                          .fill = theme.card,
                          .radius = 14,
                          .child = Text{"Épuisé", {.weight = 600, .maxLines = 1}}};
    return Box{.fill = faded(theme.foreground, 0.45), .radius = radius, .child = Aligned{.child = word}};
}

// A model that is gone is muted and struck out, which can't be heard, so the spoken label says
// "épuisé" instead. Likewise a quantity of 3 is drawn as "×3" but spoken as a count of pieces. A
// quantity of 1 is left out of both.
static View lineRow(const LigneArrivageModel& line, double size, const Theme& theme) {
    const QString text = joinKnown({line.designation, storageText(line.stockage), line.couleur});
    const bool areSeveral = line.quantite > 1;
    const QString price = line.prix ? formatMoney(double(*line.prix)) : QString{};
    const TextStyle style{.size = size,
                          .color = line.disponible ? theme.foreground : theme.mutedText,
                          .maxLines = 1,
                          .equalFigures = true,
                          .isStruck = !line.disponible};
    return Spoken{
        .label = joinKnown({text, areSeveral ? formatCountOf(line.quantite, "pièce") : QString{}, price,
                            line.disponible ? "" : "épuisé"},
                           ", "),
        .hidesChildText = true,
        .child = Row{
            .gap = gap12,
            .children = {Expanded{Text{areSeveral ? text + "  ×" + formatCount(double(line.quantite)) : text, style}},
                         price.isEmpty() ? View{} : Text{price, style}}}};
}

// A mostShown of 0 means the full list in the base size; above 0 it gives small text and a limit.
// Without lines the trimmed contenu takes their place, and if that is blank too nothing is drawn.
View LotLines::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QString text = listing.contenu.value_or(QString{}).trimmed();
    const double size = mostShown > 0 ? theme.text.extraSmall : theme.text.base;
    if (listing.lignes.empty())
        return text.isEmpty() ? View{} : Text{text, {.size = size, .color = theme.mutedText, .maxLines = mostShown}};
    // With 9 lines and a limit of 6, shown is 6 and others is 3, which reads "+ 3 autres modèles";
    // with 7 lines it is the singular. Without a limit shown equals count, so others is 0 and no
    // closing line appears.
    const int count = int(listing.lignes.size()), shown = mostShown > 0 ? std::min(mostShown, count) : count;
    Column lines{.gap = mostShown > 0 ? gap4 : gap8};
    for (int i = 0; i < shown; ++i) lines.children.push_back(lineRow(listing.lignes[i], size, theme));
    if (const int others = count - shown; others > 0) {
        const QString text = QString{others > 1 ? "+ %1 autres modèles" : "+ %1 autre modèle"}.arg(others);
        lines.children.push_back(Text{text, {.size = size, .color = readableOn(theme.card, theme.accent)}});
    }
    return lines;
}
