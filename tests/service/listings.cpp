/*
 * Turns listings into the JSON that the service answers with, picks and sorts them, and makes them
 * up for the sample world. publishStock() derives listings from the devices a shop really has,
 * while fillMarket() opens sixty shops and invents listings for them. Variety comes from
 * remainders of an id or index, not from chance, so the same input gives the same listings apart
 * from their dates. Listings refer to shops and accounts by id, and listingJson() looks these up
 * in the world.
 */
#include "tests/service/listings.h"

#include "engine/clock.h"
#include "tests/service/wire.h"

namespace server {

// Multiplies before it divides, because (100 - discount) / 100 alone would be 0 in whole numbers.
// A price of 90'000 with 10 percent off gives 90'000 * 90 / 100 = 81'000. No price stays no price.
std::optional<Francs> Listing::finalPrice() const {
    if (!price) return price;
    return *price * (100 - discount) / 100;
}

namespace {

Json numberOrNull(const std::optional<int>& number) { return number ? Json(*number) : Json(); }

Json photosJson(const Listing& listing) {
    Json photos = Json::array();
    // The size before the push is the photo's place, so "ordre" counts from 0.
    for (const auto& [id, path] : listing.photos)
        photos.push_back({{"id", id}, {"url", path}, {"type", "image"}, {"ordre", photos.size()}});
    return photos;
}

Json lotsJson(const Listing& listing) {
    Json lots = Json::array();
    // Lots have no ids of their own. They are numbered 1, 2, 3 by their place, which tells them
    // apart within one listing only.
    for (const LotLine& line : listing.lots)
        lots.push_back({{"id", lots.size() + 1},
                        {"designation", line.name},
                        {"stockage", numberOrNull(line.storage)},
                        {"couleur", orNull(line.colour)},
                        {"prix", orNull(line.price)},
                        {"quantite", line.quantity},
                        {"disponible", line.isThere}});
    return lots;
}

}  // namespace

// The listing's shop and author must both exist in the world. The reader matters only for
// "en_favori" and "a_reagi"; the rest is the same for everyone.
Json listingJson(const World& world, const Listing& listing, Id reader) {
    const Shop& shop = *find(world.shops, listing.shop);
    const Account& author = *find(world.accounts, listing.author);
    const int members = int(std::ranges::count_if(
        world.accounts, [&](const Account& account) { return world.membership(account, shop.id) != nullptr; }));
    // Both stay null unless the listing is a sale, as a search or an arrival doesn't describe one
    // device.
    Json device, product;
    if (listing.type == "vente") {
        device = {{"batterie", numberOrNull(listing.battery)},
                  {"type_sim", orNull(listing.sim)},
                  {"origine_sim", nullptr},
                  {"icloud", orNull(listing.icloud)},
                  {"defauts", listing.defects},
                  {"tout_origine", listing.isOriginal}};
        product = {{"nom", listing.title},
                   {"modele", orNull(listing.model)},
                   {"stockage", numberOrNull(listing.storage)},
                   {"couleur", orNull(listing.colour)},
                   {"etat", orNull(listing.condition)},
                   {"image", nullptr}};
    }
    // A sold-out listing keeps its "quantite" but has 0 available. Reactions add the invented
    // earlier likes to the real ones: 3 earlier and 2 accounts give 5.
    return {{"id", listing.id},
            {"type", listing.type},
            {"titre", listing.title},
            {"contenu", orNull(listing.text)},
            {"prix", orNull(listing.price)},
            {"prix_final", orNull(listing.finalPrice())},
            {"negociable", listing.isNegotiable},
            {"promotion", listing.discount > 0 ? Json(listing.discount) : Json()},
            {"vente_flash", listing.isFlash},
            {"quantite", listing.quantity},
            {"quantite_disponible", listing.isSoldOut() ? 0 : listing.quantity},
            {"epuisee", listing.isSoldOut()},
            {"statut", listing.state},
            {"ville", orNull(listing.town)},
            {"echange_possible", listing.takesExchange},
            {"livraison", listing.isDelivered},
            {"garantie_jours", numberOrNull(listing.warranty)},
            {"appareil", device},
            {"marque", listing.brandName.isEmpty()
                           ? Json()
                           : Json{{"id", orNull(listing.brand)}, {"nom", listing.brandName}, {"logo", nullptr}}},
            {"produit", product},
            {"boutique",
             {{"id", shop.id},
              {"nom", shop.name},
              {"logo", orNull(shop.logo)},
              {"ville", orNull(shop.town)},
              {"est_verifiee", true}}},
            {"auteur", professionalJson(author.id, author.name, author.phone, author.town)},
            {"boutique_a_plusieurs_membres", members > 1},
            {"engagement",
             {{"vues", listing.views},
              {"contacts", nullptr},
              {"reactions", listing.earlierLikes + listing.likes.size()},
              {"commentaires", 0}}},
            {"en_favori", listing.favourites.contains(reader)},
            {"a_reagi", listing.likes.contains(reader)},
            {"medias", photosJson(listing)},
            {"lignes", lotsJson(listing)},
            {"date_publication", moment(listing.published)},
            {"created_at", moment(listing.published)}};
}

namespace {

// Sums over all depots of the shop and leaves out what is reserved.
int available(const Shop& shop, Id product) {
    int quantity = 0;
    for (const StockItem& item : shop.stock)
        if (item.product == product) quantity += shop.quantity(item) - shop.reserved(item);
    return quantity;
}

const Device* pieceOf(const Shop& shop, Id product) {
    const auto piece = std::ranges::find_if(
        shop.devices, [&](const Device& device) { return device.product == product && device.isHere(); });
    return piece == shop.devices.end() ? nullptr : &*piece;
}

}  // namespace

// Returns pointers into world.listings, not copies. The sort is stable, so listings published at
// the same moment keep the order they have there.
std::vector<const Listing*> listingsWhere(const World& world, const std::function<bool(const Listing&)>& isMeant) {
    std::vector<const Listing*> found;
    for (const Listing& listing : world.listings)
        if (isMeant(listing)) found.push_back(&listing);
    std::ranges::stable_sort(found,
                             [](const Listing* a, const Listing* b) { return b->published.isBefore(a->published); });
    return found;
}

void publishStock(World& world, Id id) {
    // Leaves room for product ids below 1000: product 1001 of shop 4 would get 5001, the number of
    // product 1 of shop 5.
    constexpr Id perShop = 1000;
    const Shop& shop = *find(world.shops, id);
    for (const Product& product : shop.products) {
        const int quantity = available(shop, product.id);
        const Device* piece = pieceOf(shop, product.id);
        // Takes only products with a device here and at least one unreserved, so goods counted as
        // mere pieces are never offered. The first such device lends the listing its condition,
        // colour, battery and defects.
        if (!piece || quantity < 1) continue;
        Listing listing{.id = id * perShop + product.id,
                        .shop = id,
                        .author = ownerOf(world, id).id,
                        .title = product.name,
                        .price = product.price - 5'000,
                        .quantity = quantity,
                        .published = now().addMilliseconds(-product.id * qint64{7'300'000}),
                        .model = product.model,
                        .condition = piece->condition,
                        .colour = piece->colour,
                        .sim = "sim",
                        .storage = product.storage,
                        .battery = piece->battery,
                        .defects = piece->defects};
        // Product 2, for example, gets 10 percent off and a text (2 % 5 is 2), delivery (even), 30
        // days of warranty (2 % 4 is 2), 74 views and 2 earlier likes. It is neither negotiable
        // nor a flash sale.
        if (product.id % 5 == 2) {
            listing.discount = 10;
            listing.text = "Vendu avec sa boîte et son câble.\nDisponible en boutique, livraison à Dakar possible.";
        }
        listing.isNegotiable = product.id % 3 == 0;
        listing.isFlash = product.id % 7 == 3;
        listing.isDelivered = product.id % 2 == 0;
        if (product.id % 4 == 2) listing.warranty = 30;
        listing.views = int(product.id * 37 % 90);
        listing.earlierLikes = int(product.id % 6);
        // Makes up to three photos, and none when the id is a multiple of 4. Listing 4002 gets
        // photos 40021 and 40022; a last digit of at most 3 keeps them apart from the next
        // listing's.
        for (Id photo = 1; photo <= product.id % 4; ++photo)
            listing.photos.push_back(
                {listing.id * 10 + photo, QString{"/storage/annonces/%1/%2.jpg"}.arg(listing.id).arg(photo)});
        world.listings.push_back(listing);
    }
}

namespace {

// Invented accounts, shops and listings all count from here, each in its own list.
constexpr Id firstOfMany = 100'000;

template <class Options>
const auto& oneOf(const Options& options, int number) {
    // Starts again after the last option: 7 among five names picks index 2. The options must not
    // be empty.
    return options[size_t(number) % std::size(options)];
}

void openShops(World& world) {
    static const char* const names[]{"Sandaga Mobile", "Keur Téléphone", "Comptoir des Ondes", "Baobab Connect",
                                     "Grand Bazar de la Téléphonie et de l’Accessoire du Marché Central"};
    static const char* const towns[]{"Dakar", "Pikine", "Thiès", "Mbour", "Saint-Louis", "Ziguinchor", "Kaolack"};
    // Copied before the loop, because world.shops grows in it and back() then means another shop.
    // The world must already have one, whose goods the new shops all share.
    const std::vector<Product> products = world.shops.back().products;
    const std::vector<Brand> brands = world.shops.back().brands;
    for (int i = 0; i < 60; ++i) {
        const Id id = firstOfMany + i;
        const QString town = oneOf(towns, i);
        // The owner's account and the shop have the same id, which lets fillMarket() use one
        // number for both.
        world.accounts.push_back({.id = id,
                                  .name = QString{"Vendeur %1"}.arg(i + 1),
                                  .phone = QString::number(770'000'000 + i),
                                  .role = "gerant",
                                  .town = town,
                                  .memberships = {{id, "proprietaire"}}});
        Shop shop;
        shop.id = id;
        shop.name = QString{"%1 %2"}.arg(oneOf(names, i)).arg(i + 1);
        shop.phone = world.accounts.back().phone;
        shop.town = town;
        // Every fourth shop has no rating and no reviews. The others range from 3.1 to 4.9: shop 7
        // gets 3 + 7 / 10.0 = 3.7 with 49 reviews.
        shop.rating = i % 4 == 0 ? 0 : 3 + i % 20 / 10.0;
        shop.reviews = i % 4 == 0 ? 0 : 7 * i;
        shop.followers = 131 * i;
        shop.products = products;
        shop.brands = brands;
        world.shops.push_back(shop);
    }
}

}  // namespace

void fillMarket(World& world, int count) {
    static const char* const conditions[]{"neuf", "comme_neuf", "occasion", "reconditionne"};
    static const char* const sims[]{"sim", "esim", "sim_esim", "vrac"};
    // "off" stands here twice so that it comes up for half of the steps.
    static const char* const locks[]{"off", "off", "bypass", "on"};
    openShops(world);
    std::vector<Product> phones = world.shops.back().products;
    // Leaves phones that have numbers and a model; at least one must remain for oneOf() to choose
    // from.
    std::erase_if(phones, [](const Product& product) { return !product.hasImei || product.model.isEmpty(); });
    for (int i = 0; i < count; ++i) {
        const Product& phone = oneOf(phones, i);
        // Shops take turns, so listing 60 belongs to the first shop again.
        const Id shop = firstOfMany + i % 60;
        // The divisors 3, 5 and 7 let condition, SIM and lock change at different paces, so that
        // they mix. Listing 10 is "reconditionne", "sim_esim" and "off", with battery 88 and 5'000
        // on top of the phone's price. Each is a minute older than the one before; qint64 keeps
        // that product from overflowing once i passes 35'791.
        Listing listing{.id = firstOfMany + i,
                        .shop = shop,
                        .author = shop,
                        .title = phone.name,
                        .price = phone.price + 500 * (i % 41),
                        .published = now().addMilliseconds(-60'000 * qint64{i}),
                        .model = phone.model,
                        .condition = oneOf(conditions, i / 3),
                        .sim = oneOf(sims, i / 5),
                        .icloud = oneOf(locks, i / 7),
                        .storage = phone.storage,
                        .battery = 78 + i % 23,
                        .isFlash = i % 17 == 0,
                        .views = i * 37 % 900};
        // Order matters from here on, as later lines replace the title and type set earlier.
        // Listing 216 meets both the "recherche" and the "arrivage" condition and ends as an
        // arrival.
        if (i % 4) listing.photos = {{listing.id, QString{"/storage/annonces/%1/1.jpg"}.arg(listing.id)}};
        if (i % 11 == 5) listing.title += ", boîte d’origine, chargeur, coque et verre trempé compris";
        if (i % 13 == 3) listing.discount = 10;
        if (i % 19 == 7) listing.type = "recherche", listing.title = "Cherche " + phone.name;
        if (i % 23 == 9) {
            listing.type = "arrivage", listing.title = "Arrivage " + phone.name;
            // Between 3 and 8 lots: listing 9 gets 3 + 9 % 6 = 6, of successive phones, with
            // quantities from 2 to 7. Their price is that of the listing's own phone.
            for (int line = 0; line < 3 + i % 6; ++line)
                listing.lots.push_back({oneOf(phones, i + line).name, 128, {}, phone.price, 2 + line});
        }
        world.listings.push_back(listing);
    }
}

}  // namespace server
