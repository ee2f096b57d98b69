#include "tests/service/route.h"
#include "tests/service/wire.h"

// Purchases and the suppliers they come from.
namespace server {

namespace {

Json purchaseJson(const Shop& shop, const Purchase& purchase) {
    Json lines = Json::array();
    for (const PurchaseLine& line : purchase.lines) {
        const Product& product = *find(shop.products, line.product);
        lines.push_back({{"id", line.id},
                         {"quantite", line.quantity},
                         {"prix_unitaire", line.price},
                         {"produit",
                          {{"id", product.id},
                           {"nom", product.name},
                           {"modele", orNull(product.model)},
                           {"suivi_imei", product.hasImei}}}});
    }
    return {{"id", purchase.id},
            {"numero", purchase.number},
            {"statut", purchase.state},
            {"total", purchase.total()},
            {"montant_paye", shop.paid(purchase)},
            {"reste_a_payer", shop.rest(purchase)},
            {"fournisseur", orNull(purchase.supplier)},
            {"date_achat", moment(purchase.date)},
            {"notes", orNull(purchase.notes)},
            {"articles", lines}};
}

Answer listPurchases(Call& call) {
    const QString state = call.query("statut");
    std::vector<const Purchase*> found;
    for (auto purchase = call.shop->purchases.rbegin(); purchase != call.shop->purchases.rend(); ++purchase)
        if (state.isEmpty() || purchase->state == state) found.push_back(&*purchase);
    return {
        pageOf(call, found, [&](const Purchase* purchase) { return purchaseJson(*call.shop, *purchase); }).withMeta()};
}

Answer showPurchase(Call& call) { return data(purchaseJson(*call.shop, named(call, call.shop->purchases))); }

// With how often and how much was bought there.
Answer listSuppliers(Call& call) {
    Json suppliers = Json::array();
    for (const Supplier& supplier : call.shop->suppliers) {
        if (!isFound(call.query("q"), {supplier.name, supplier.phone})) continue;
        int times = 0, pieces = 0;
        Francs amount = 0;
        Json last;
        for (const Purchase& purchase : call.shop->purchases) {
            if (purchase.supplier != supplier.name || purchase.state != "valide") continue;
            ++times;
            for (const PurchaseLine& line : purchase.lines) pieces += line.quantity;
            amount += purchase.total();
            last = moment(purchase.date);
        }
        suppliers.push_back({{"id", supplier.id},
                             {"nom", supplier.name},
                             {"telephone", orNull(supplier.phone)},
                             {"entrees", times},
                             {"appareils", pieces},
                             {"montant", amount},
                             {"dernier_achat", last}});
    }
    return data(suppliers);
}

}  // namespace

const Routes purchaseRoutes{
    {"GET /achats", listPurchases, Access::Member, "stock"},
    {"GET /achats/:id", showPurchase, Access::Member, "stock"},
    {"GET /fournisseurs", listSuppliers, Access::Member, "stock"},
};

}  // namespace server
