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

}  // namespace

const Routes marketRoutes{{"GET /marketplace/qui-a", listHolders}};

}  // namespace server
