/*
 * Turns a listing record into the texts and yes-or-no answers that the screens need, and tells
 * what the present user may do with it. The functions only read the record and build on each
 * other: the cover comes from the sorted photos, the town falls back on the seller, and being
 * orderable depends on not being sold out. Reader adds the user's side: its provider collects id,
 * shops and rights from the session, and its methods weigh these against a listing.
 */
#include "app/network/services/listing_facts.h"

#include "app/core/destinations.h"
#include "app/core/my_shops.h"
#include "app/kit/device_condition.h"
#include "app/kit/text_format.h"

bool isWanted(const PublicationModel& listing) { return listing.type == u"recherche"; }
bool isArrival(const PublicationModel& listing) { return listing.type == u"arrivage"; }
// Either sign is enough: a quantity below 1 counts as sold out even when the flag is not set.
bool isSoldOut(const PublicationModel& listing) { return listing.epuisee || listing.quantiteDisponible < 1; }
bool isOrderable(const PublicationModel& listing) { return listing.type == u"vente" && !isSoldOut(listing); }

std::optional<qint64> priceOf(const PublicationModel& listing) {
    return listing.prixFinal ? listing.prixFinal : listing.prix;
}

std::optional<qint64> discountOf(const PublicationModel& listing) {
    // A percentage is given only beside a price and above zero; a promotion of 0 counts as none.
    return listing.prix && listing.promotion.value_or(0) > 0 ? listing.promotion : std::nullopt;
}

std::optional<qint64> reducedPrice(std::optional<qint64> price, std::optional<qint64> percent) {
    // Takes prices from 1 and discounts from 1 to 90 percent; anything else gives none. 185 000
    // less 15 percent is 185 000 × 85 / 100 = 157 250, and 999 less 10 percent is 899.1, rounded
    // to 899.
    if (price.value_or(0) < 1 || percent.value_or(0) < 1 || *percent > 90) return std::nullopt;
    return qint64(std::round(double(*price) * double(100 - *percent) / 100));
}

QString priceText(const PublicationModel& listing) {
    const auto price = priceOf(listing);
    const QString text = price ? formatMoney(double(*price)) : QString{"à discuter"};
    // The word in front depends on both facts: a wanted listing says Budget with or without an
    // amount, so it can read "Budget à discuter", while the others say Prix only when the amount
    // is missing.
    return isWanted(listing) ? "Budget " + text : price ? text : "Prix " + text;
}

std::vector<MediaModel> photoRecordsOf(const PublicationModel& listing) {
    std::vector<MediaModel> photos = listing.medias;
    std::erase_if(photos, [](const MediaModel& media) { return media.type == u"video" || media.url.isEmpty(); });
    // The sort is stable, so photos with the same ordre stay as they came and the cover does not
    // change between calls.
    std::ranges::stable_sort(photos, {}, &MediaModel::ordre);
    return photos;
}

QStringList photosOf(const PublicationModel& listing) {
    QStringList paths;
    for (const MediaModel& photo : photoRecordsOf(listing)) paths += photo.url;
    return paths;
}

QString coverOf(const PublicationModel& listing) {
    const QStringList photos = photosOf(listing);
    if (!photos.isEmpty()) return photos.front();
    return listing.produit ? listing.produit->image.value_or(QString{}) : QString{};
}

QString conditionOf(const PublicationModel& listing) {
    const QString code = listing.produit ? listing.produit->etat.value_or(QString{}) : QString{};
    const QString label = conditionLabel(code);
    // A code without a label is shown as it is, so the user still sees something.
    return label.isEmpty() ? code : label;
}

// Looks a code up in the given table. An unknown code comes back unchanged, and an empty one stays
// empty.
static QString textFor(const QString& code, const std::map<QString, QString>& texts) {
    const auto known = texts.find(code);
    return known == texts.end() ? code : known->second;
}

std::optional<DateTime> dateOf(const PublicationModel& listing) {
    return dateIn(listing.datePublication ? listing.datePublication : listing.creeLe);
}

QString publishedBy(const PublicationModel& listing) {
    const QString author = listing.auteur ? listing.auteur->nom.simplified() : QString{};
    // The name is shown only when the shop is marked as having several members and the author's
    // name is not blank. Without simplified(), a leading space would make the first section empty.
    const bool isTold = listing.boutiqueAPlusieursMembres && !author.isEmpty();
    return isTold ? "Publié par " + author.section(' ', 0, 0) : QString{};
}

QString simText(const QString& code) {
    return textFor(code, {{"sim", "SIM physique"}, {"esim", "eSIM"}, {"sim_esim", "SIM + eSIM"}, {"vrac", "Vrac"}});
}

QString icloudText(const QString& code) {
    return textFor(code, {{"off", "iCloud off"}, {"on", "iCloud actif"}, {"bypass", "Bypass"}});
}

QStringList flawsOf(const PublicationModel& listing) {
    if (!listing.appareil) return {};
    QStringList flaws = listing.appareil->defauts;
    // Goes in front of the flaws that the seller listed. This changes the local copy; the listing
    // keeps its own list.
    if (listing.appareil->icloud == u"on") flaws.prepend("iCloud encore actif");
    return flaws;
}

bool isBy(const PublicationModel& listing, qint64 user) { return listing.auteur && listing.auteur->id == user; }

ListingSeller sellerOf(const PublicationModel& listing) {
    ListingSeller seller;
    // Overwrites a fact only with text that is not blank. The author is taken first and the shop
    // second, so the shop wins field by field: a shop without a logo leaves the author's photo in
    // place, and with neither the defaults of ListingSeller remain.
    const auto take = [](QString& fact, const std::optional<QString>& known) {
        if (known && !known->trimmed().isEmpty()) fact = *known;
    };
    if (const auto& author = listing.auteur) {
        take(seller.name, author->nom);
        take(seller.photo, author->photo);
        take(seller.town, author->ville);
        seller.isVerified = author->estVerifie;
    }
    if (const auto& shop = listing.boutique) {
        take(seller.name, shop->nom);
        take(seller.photo, shop->logo);
        take(seller.town, shop->ville);
        // One verified side is enough: the shop can add the mark but does not take away the
        // author's.
        seller.isVerified |= shop->estVerifiee;
    }
    return seller;
}

QString townOf(const PublicationModel& listing) {
    const QString own = listing.ville.value_or(QString{});
    return own.isEmpty() ? sellerOf(listing).town : own;
}

bool Reader::ownsShop(qint64 shop) const { return std::ranges::find(shops, shop) != shops.end(); }

bool Reader::owns(const PublicationModel& listing) const {
    // A listing is one's own by authorship or through its shop. A shop without an id matches
    // nothing, and the check must come before the id is read.
    return isBy(listing, user) || (listing.boutique && listing.boutique->id && ownsShop(*listing.boutique->id));
}

bool Reader::canOrder(const PublicationModel& listing) const {
    // Wanted listings and arrivals drop out through isOrderable, which asks for a sale that is not
    // sold out.
    return ordersForShop && isOrderable(listing) && !owns(listing);
}

bool Reader::canChange(const PublicationModel& listing) const { return publishesForShop && owns(listing); }

// Watches the session and the shops, so the reader is made anew when they change. Without a
// session it stays at its defaults: user 0, no shops and no rights.
const Provider<Reader> readerProvider{[](Ref& ref) {
    Reader reader;
    const auto& session = ref.watch(sessionProvider).session;
    if (!session) return reader;
    reader.user = session->utilisateur.id;
    reader.ordersForShop = canAccess("/commandes/nouvelle", *session);
    reader.publishesForShop = session->hasModuleAccess("publications");
    if (const auto shop = ref.watch(currentShopProvider)) reader.shops.push_back(*shop);
    // Until the owned shops are loaded, only the shop worked in counts. That shop may then stand
    // in the list twice, which makes no difference to ownsShop.
    if (const auto& owned = ref.watch(myShopsProvider); owned.hasData())
        for (const BoutiqueModel& shop : *owned) reader.shops.push_back(shop.id);
    return reader;
}};
