#pragma once

#include <optional>
#include <set>

#include "engine/json.h"
#include "tests/service/stock.h"

// Listings that shops publish to each other.
namespace server {

class World;

struct LotLine {
    QString name;
    std::optional<int> storage;
    QString colour;
    std::optional<Francs> price;
    int quantity = 1;
    bool isThere = true;
};

struct Listing {
    Id id, shop, author;
    QString type = "vente", title, text = {};
    std::optional<Francs> price = {};  // before the discount
    int discount = 0;                  // percent
    int quantity = 1;
    QString state = "active";  // or "brouillon", "archivee", "epuisee"
    DateTime published = {};
    MaybeId brand = {};
    QString brandName = {}, town = {}, model = {}, condition = {}, colour = {}, sim = {}, icloud = {};
    std::optional<int> storage = {}, battery = {}, warranty = {};  // in gigabytes, percent and days
    QStringList defects = {};
    bool isFlash = false, isNegotiable = false, takesExchange = false, isDelivered = false, isOriginal = false;
    std::vector<LotLine> lots = {};
    std::vector<std::pair<Id, QString>> photos = {};  // by their paths
    int views = 0, earlierLikes = 0;
    std::set<Id> likes = {}, favourites = {};  // of accounts

    std::optional<Francs> finalPrice() const;
    bool isSoldOut() const { return state == "epuisee" || quantity < 1; }
};

Json listingJson(const World& world, const Listing& listing, Id reader);

// The latest first.
std::vector<const Listing*> listingsWhere(const World& world, const std::function<bool(const Listing&)>& isMeant);

// Puts on offer whatever phones a shop has in stock: the product 2 of shop 4 as listing 4002.
void publishStock(World& world, Id shop);

// Sixty more shops, and so many listings of theirs: of every kind, make, condition, price and town, the latest first.
void fillMarket(World& world, int listings);

}  // namespace server
