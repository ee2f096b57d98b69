#include "tests/service/route.h"
#include "tests/service/wire.h"

// What the shops of the network offer each other.
namespace server {

namespace {

QString labelOf(const Product& product) {
    QStringList words{product.name, product.model};
    if (product.storage) words += QString{"%1 Go"}.arg(*product.storage);
    words.removeAll({});
    return words.join(' ');
}

// The other shops that show their stock and have the model.
Answer listHolders(Call& call) {
    Json holders = Json::array();
    for (const Shop& shop : call.world.shops) {
        Json models = Json::array();
        for (const StockItem& item : shop.stock) {
            const QString label = labelOf(*find(shop.products, item.product));
            if (shop.quantity(item) > 0 && isFound(call.query("q"), {label})) models.push_back(label);
        }
        if (shop.id != call.shop->id && shop.isStockVisible && !models.empty())
            holders.push_back({{"boutique", shopJson(shop)}, {"modeles", models}});
    }
    return data(holders);
}

// A shop's page, without listings.
Answer showShop(Call& call) {
    const Shop& shop = named(call, call.world.shops);
    Json page = shopJson(shop);
    page["suivie"] = false;
    for (const Account& account : call.world.accounts)
        for (const Membership& membership : account.memberships)
            if (membership.shop == shop.id && membership.role == "proprietaire")
                page["proprietaire"] = {{"id", account.id},
                                        {"nom", account.name},
                                        {"telephone", account.phone},
                                        {"description", orNull(account.description)}};
    return data({{"boutique", page}, {"publications", Json::array()}});
}

}  // namespace

const Routes marketRoutes{{"GET /marketplace/qui-a", listHolders}, {"GET /boutiques/:id", showShop, Access::SignedIn}};

}  // namespace server
