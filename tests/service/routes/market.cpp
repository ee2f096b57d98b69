/*
 * Answers requests about what shops offer one another: feed, search, brand counts, holders of a
 * model, market figures, trends and lists of shops. Handlers only read call.world; none of them
 * changes it. Those that show listings mostly start from listingsOfOthers, which drops the
 * caller's own shop and inactive listings, and then narrow, sort and page the pointers it gives.
 * The market figures and trends instead group the active sale listings of all shops, the caller's
 * included, through modelsOnOffer. The route table at the end ties each path to its handler.
 */
#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// The network's market: the shops' listings, and figures on them.
namespace server {

namespace {

using Listings = std::vector<const Listing*>;

// Gives the whole list at once, where page() hands out the same rows through pageOf.
Json rowsOf(const Call& call, const Listings& listings) {
    Json rows = Json::array();
    for (const Listing* listing : listings) rows.push_back(listingJson(call.world, *listing, call.account->id));
    return rows;
}

// The other shops' active listings, the latest first.
Listings listingsOfOthers(const Call& call, const std::function<bool(const Listing&)>& isMeant) {
    // The caller's test runs last, so isMeant sees only active listings of other shops and need
    // not check either again.
    return listingsWhere(call.world, [&](const Listing& listing) {
        return listing.shop != call.shop->id && listing.state == "active" && isMeant(listing);
    });
}

bool isOfKind(const Call& call, const Listing& listing) {
    // Without a types[] parameter the value is null and listings of every kind pass. Otherwise the
    // listing's type must equal one of the values asked for.
    const Json types = jsonAt(call.request.query, "types[]");
    return types.is_null() || std::ranges::find(types, Json(listing.type)) != types.end();
}

// The account id goes along with each row because listingJson tells a listing as seen by the
// caller.
Answer page(const Call& call, const Listings& found) {
    return {pageOf(call, found, [&](const Listing* listing) {
                return listingJson(call.world, *listing, call.account->id);
            }).withMeta()};
}

Answer showFeed(Call& call) {
    return page(call, listingsOfOthers(call, [&](const Listing& listing) { return isOfKind(call, listing); }));
}

// --- searching

MaybeId brandOf(const World& world, const Listing& listing) {
    // The brand is not kept on the listing: it comes from the first product of the listing's own
    // shop with the same model. The shop must exist, as the result of find is used unchecked. A
    // listing without a model has no brand; without that test it would match any product whose
    // model is empty too.
    for (const Product& product : find(world.shops, listing.shop)->products)
        if (!listing.model.isEmpty() && product.model == listing.model) return product.brand;
    return std::nullopt;
}

// A filter that was not asked for lets everything through, so the conditions can simply be joined.
// A listing lacking a price or a battery figure counts as 0 there: with prix_min=50000 an unpriced
// listing drops out, and with batterie_min=80 so does one of unknown battery.
bool isWithinFilters(const Call& call, const Listing& listing) {
    const auto isAsked = [&](const char* name, const QString& value) {
        return call.query(name).isEmpty() || isFound(call.query(name), {value});
    };
    // Missing or non-numeric text reads as 0. For prix_max, stockage and marque_id 0 therefore
    // means no filter, while as a minimum it excludes nothing priced at 0 or more.
    const auto number = [&](const char* name) { return call.query(name).toLongLong(); };
    const Francs price = listing.finalPrice().value_or(0);
    // A listing without a town of its own is taken to be where its shop is.
    const QString town = listing.town.isEmpty() ? find(call.world.shops, listing.shop)->town : listing.town;
    return (!call.isSet("vente_flash") || listing.isFlash) && price >= number("prix_min") &&
           (!number("prix_max") || price <= number("prix_max")) && isAsked("ville", town) &&
           (call.query("etat").isEmpty() || call.query("etat") == listing.condition) &&
           (call.query("type_sim").isEmpty() || call.query("type_sim") == listing.sim) &&
           (call.query("icloud").isEmpty() || call.query("icloud") == listing.icloud) &&
           listing.battery.value_or(0) >= number("batterie_min") &&
           (!number("stockage") || listing.storage == number("stockage")) &&
           (!number("marque_id") || brandOf(call.world, listing) == number("marque_id"));
}

void sortBy(const QString& order, Listings& found) {
    // The sort is stable, so listings of equal value stay in the order they came in, the latest
    // first. An unknown or empty order matches none of the cases and leaves the list as it was.
    const auto by = [&found](const auto& value) { std::ranges::stable_sort(found, {}, value); };
    if (order == "prix_asc") by([](const Listing* listing) { return listing->finalPrice().value_or(0); });
    // Sorting on the negated price puts the dearest first and still keeps ties latest first, which
    // reversing the ascending list would not. An unpriced listing counts as 0 and comes last.
    if (order == "prix_desc") by([](const Listing* listing) { return -listing->finalPrice().value_or(0); });
    if (order == "populaire") by([](const Listing* listing) { return -listing->views; });
}

Answer search(Call& call) {
    Listings found = listingsOfOthers(call, [&](const Listing& listing) {
        const QString shop = find(call.world.shops, listing.shop)->name;
        return isOfKind(call, listing) && isWithinFilters(call, listing) &&
               isFound(call.query("q"), {listing.title + shop, listing.model});
    });
    // Sorting comes before paging, so that the order runs through all the pages and not just
    // within one.
    sortBy(call.query("tri"), found);
    return page(call, found);
}

Answer listBrands(Call& call) {
    Json brands = Json::array();
    // The brands are those of the caller's shop, while the counts are of other shops' listings. A
    // listing for which brandOf finds nothing counts under no brand. All listings are gone through
    // once per brand.
    for (const Brand& brand : call.shop->brands) {
        const auto isOfBrand = [&](const Listing& listing) { return brandOf(call.world, listing) == brand.id; };
        const auto count = listingsOfOthers(call, isOfBrand).size();
        brands.push_back({{"id", brand.id}, {"nom", brand.name}, {"nombre_annonces", count}});
    }
    return data(brands);
}

// The other shops that show their stock and have the model.
Answer listHolders(Call& call) {
    Json holders = Json::array();
    for (const Shop& shop : call.world.shops) {
        Json models = Json::array();
        // The label is both what the search text is matched against and what is shown, for
        // instance a name, a model and "128 Go" joined by spaces. Each stock item must point to a
        // product of its own shop, as find is used unchecked.
        for (const StockItem& item : shop.stock) {
            const Product& product = *find(shop.products, item.product);
            QStringList label{product.name, product.model};
            if (product.storage) label += QString{"%1 Go"}.arg(*product.storage);
            // Drops empty parts, which would otherwise leave stray spaces in the joined label.
            label.removeAll({});
            if (shop.quantity(item) > 0 && isFound(call.query("q"), {label.join(' ')}))
                models.push_back(label.join(' '));
        }
        // A shop with no matching model in stock is left out altogether, as are the caller's own
        // and those that hide their stock.
        if (shop.id != call.shop->id && shop.isStockVisible && !models.empty())
            holders.push_back({{"boutique", shopJson(shop)}, {"modeles", models}});
    }
    return data(holders);
}

// --- what is told of the market

struct ModelOnOffer {
    // These point into world.listings, so the figures must be used up before that list changes.
    std::vector<const Listing*> listings;
    // A set, so that a shop with several listings of the model counts once.
    std::set<Id> shops;
    Francs lowest = 0, highest = 0, sum = 0;
    int views = 0;

    // Needs at least one listing, or it divides by zero. modelsOnOffer keeps to this by creating
    // an entry only as it adds a listing to it.
    Francs average() const { return sum / Francs(listings.size()); }
    // The listing must have a final price, as it is read without a check; modelsOnOffer sees to
    // that.
    void add(const Listing& listing) {
        const Francs price = *listing.finalPrice();
        // The first price has to replace the starting 0, which would otherwise remain the lowest
        // for good. This works only while the listing is added to the list at the end of the
        // method.
        lowest = listings.empty() ? price : std::min(lowest, price);
        highest = std::max(highest, price);
        sum += price;
        views += listing.views;
        shops.insert(listing.shop);
        listings.push_back(&listing);
    }
};

// Groups by title, so two listings of one model under different titles make two entries. A listing
// without a model or a final price is passed over, which is what lets add() and showMarket read
// the price unchecked. The map keeps the titles sorted.
std::map<QString, ModelOnOffer> modelsOnOffer(const World& world) {
    std::map<QString, ModelOnOffer> models;
    for (const Listing& listing : world.listings)
        if (listing.type == "vente" && listing.state == "active" && !listing.model.isEmpty() && listing.finalPrice())
            models[listing.title].add(listing);
    return models;
}

Answer showMarket(Call& call) {
    constexpr size_t most = 8;
    Json wanted = Json::array(), prices = Json::array(), deals = Json::array(), alerts = Json::array();
    for (const auto& [name, model] : modelsOnOffer(call.world)) {
        // The map is in order of title, so these are the first eight titles and not the eight most
        // viewed. Deals are looked for only among these models, but their own number is not
        // limited.
        if (prices.size() == most) break;
        // The search figures are all derived from the views of the listings: 34 views give 3 for
        // today, 34 for seven days and 1 without result.
        wanted.push_back({{"modele", name},
                          {"recherches_aujourdhui", model.views / 10},
                          {"recherches_7_jours", model.views},
                          {"sans_resultat", model.views % 3}});
        prices.push_back({{"modele", name},
                          {"prix_min", model.lowest},
                          {"prix_max", model.highest},
                          {"prix_moyen", model.average()},
                          {"annonces", model.listings.size()},
                          {"boutiques", model.shops.size()}});
        for (const Listing* listing : model.listings) {
            // The distance from the average in percent. With prices of 90000 and 110000 the
            // average is 100000 and the gaps are -10 and 10, so only the first is a deal. Cutting
            // off the fraction turns 99.5 percent into 99, so a price just under the average still
            // shows as -1. The caller's own listings weigh in the average but are never offered as
            // deals.
            const int gap = int(100 * *listing->finalPrice() / model.average()) - 100;
            if (listing->shop != call.shop->id && gap < 0)
                deals.push_back({{"publication_id", listing->id},
                                 {"titre", listing->title},
                                 {"prix", *listing->finalPrice()},
                                 {"prix_moyen", model.average()},
                                 {"ecart_pct", gap},
                                 {"boutique", find(call.world.shops, listing->shop)->name}});
        }
    }
    // The wishes come latest first, so the cap keeps the most recent eight.
    for (const Listing* wish : listingsOfOthers(call, [](const Listing& each) { return each.type == "recherche"; }))
        if (alerts.size() < most)
            alerts.push_back(
                {{"niveau", "verte"}, {"texte", "Un confrère demande : " + wish->title}, {"publication_id", wish->id}});
    // A listing published at the very start of the day counts as today's.
    const auto arrivals = listingsOfOthers(call, [](const Listing& listing) {
        return listing.type == "arrivage" && !listing.published.isBefore(now().startOfDay());
    });
    return data({{"demandes_du_marche", wanted},
                 {"prix_du_marche", prices},
                 {"opportunites", deals},
                 {"alertes", alerts},
                 {"nouveaux_arrivages_aujourdhui", arrivals.size()}});
}

void sortByMost(const char* what, std::vector<Json>& rows) {
    // The field must hold a number in every row. Rows with equal numbers keep their order, which
    // is by name, since both lists are built from sorted maps.
    std::ranges::stable_sort(rows, std::greater{}, [what](const Json& row) { return jsonAt(row, what).get<int>(); });
}

Answer showTrends(Call& call) {
    std::vector<Json> wanted, sold;
    for (const auto& [name, model] : modelsOnOffer(call.world))
        wanted.push_back({{"modele", name}, {"recherches", model.views}});
    sortByMost("recherches", wanted);

    // Units sold and money taken for each product name, over the sales of all shops. Products of
    // the same name in different shops are added together.
    std::map<QString, std::pair<int, Francs>> units;
    for (const Shop& shop : call.world.shops)
        for (const Sale& sale : shop.sales)
            for (const SaleLine& line : sale.lines) {
                // A name met for the first time starts at zero for both, so the sums need no
                // special case.
                auto& [count, sum] = units[find(shop.products, line.product)->name];
                count += line.quantity;
                sum += line.quantity * line.price;
            }
    // The average is weighted by quantity: 2 units at 100 and 1 at 130 make 330 over 3 units, so
    // 110.
    for (const auto& [name, sum] : units)
        sold.push_back({{"nom", name}, {"unites", sum.first}, {"prix_moyen", sum.second / sum.first}});
    sortByMost("unites", sold);
    const auto wishes = listingsOfOthers(call, [](const Listing& listing) { return listing.type == "recherche"; });
    return data({{"plus_recherches", wanted}, {"plus_vendus", sold}, {"demandes_ouvertes", rowsOf(call, wishes)}});
}

// --- shops

Json shopOnOffer(const World& world, const Shop& shop) {
    Json row = shopJson(shop);
    // Counts active listings of every type, wishes and arrivals as well as sales.
    row["statistiques"]["nombre_publications"] = std::ranges::count_if(
        world.listings, [&](const Listing& listing) { return listing.shop == shop.id && listing.state == "active"; });
    return row;
}

Answer listShops(Call& call) {
    std::vector<const Shop*> found;
    for (const Shop& shop : call.world.shops)
        if (isFound(call.query("q"), {shop.name}) && isFound(call.query("ville"), {shop.town})) found.push_back(&shop);
    // Best rated first; shops of equal rating stay in the order the world holds them. The caller's
    // own shop is among them.
    std::ranges::stable_sort(found, std::greater{}, [](const Shop* shop) { return shop->rating; });
    return {pageOf(call, found, [&](const Shop* shop) { return shopOnOffer(call.world, *shop); }).withMeta()};
}

// Takes the first matching shops in the order the world holds them, up to "limite". A limit that
// is missing or not a number reads as 0 and gives an empty list. The test is a plain function
// pointer, so the lambdas passed in cannot capture anything and get the call as a parameter
// instead.
Answer someShops(Call& call, bool (*isMeant)(const Call& call, const Shop& shop)) {
    Json rows = Json::array();
    for (const Shop& shop : call.world.shops)
        if (isMeant(call, shop) && int(rows.size()) < call.query("limite").toInt())
            rows.push_back(shopOnOffer(call.world, shop));
    return data(rows);
}
Answer rankShops(Call& call) {
    return someShops(call, [](const Call&, const Shop&) { return true; });
}
Answer suggestShops(Call& call) {
    return someShops(call, [](const Call& call, const Shop& shop) {
        // Follows are kept as pairs of account and shop, in that order, so they belong to the
        // person and not to the person's shop.
        return shop.id != call.shop->id && !call.world.follows.contains({call.account->id, shop.id});
    });
}

}  // namespace

const Routes marketRoutes{
    {"GET /marketplace/fil", showFeed},
    {"GET /marketplace/recherche", search},
    {"GET /marketplace/qui-a", listHolders},
    {"GET /marketplace/marche", showMarket},
    {"GET /marketplace/tendances", showTrends},
    {"GET /marketplace/suggestions", suggestShops},
    {"GET /classements/boutiques", rankShops},
    {"GET /catalogue/marques", listBrands},
    {"GET /boutiques", listShops},
};

}  // namespace server
