/*
 * Takes purchases from draft to validated to cancelled, and keeps the suppliers they name. A draft
 * only holds lines; validating brings the goods into the first depot and splits the total into a
 * payment and a debt, and cancelling takes the goods out again and marks both as cancelled. Both
 * steps work on a copy of the shop that replaces the real one at the end. Suppliers are tied to
 * purchases, debts, movements and devices by name alone, so renaming one rewrites them all, and
 * the supplier figures are summed afresh from purchases and movements.
 */
#include "engine/clock.h"
#include "tests/service/goods.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// Purchases and the suppliers they come from.
namespace server {

namespace {

// Every line must name a product that the shop has, since the lookup is dereferenced directly;
// lineIn checks this when the purchase is created. The paid and remaining amounts are asked of the
// shop, not stored in the purchase.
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
    // Goes from the last recorded purchase to the first; an empty statut lets every state through.
    for (auto purchase = call.shop->purchases.rbegin(); purchase != call.shop->purchases.rend(); ++purchase)
        if (state.isEmpty() || purchase->state == state) found.push_back(&*purchase);
    return {
        pageOf(call, found, [&](const Purchase* purchase) { return purchaseJson(*call.shop, *purchase); }).withMeta()};
}

Answer showPurchase(Call& call) { return data(purchaseJson(*call.shop, named(call, call.shop->purchases))); }

// --- Writing

PurchaseLine lineIn(Shop& shop, const Json& body) {
    // The form reads this one line's JSON, not the whole request. A missing product becomes 0 and
    // goes through the same lookup as an unknown one, and the unit price falls back to 0.
    Form form{body};
    PurchaseLine line{shop.newId(), form.id("produit_id").value_or(0), int(form.amount("quantite")),
                      form.amount("prix_unitaire", 0)};
    if (!find(shop.products, line.product)) form.refuse("produit_id", "Ce produit n’existe pas.");
    form.finish();
    return line;
}

// Creates a draft only: no goods, payment or debt exist until validatePurchase runs.
Answer createPurchase(Call& call) {
    Shop& shop = *call.shop;
    Form form{call};
    // The number counts the purchases already there and is padded to five digits: after 7
    // purchases comes A-00008. Cancelled purchases stay in the list, so the count never goes back
    // and no number comes twice.
    Purchase purchase{.id = shop.newId(),
                      .number = QString("A-%1").arg(shop.purchases.size() + 1, 5, 10, QChar{'0'}),
                      .date = now(),
                      .supplier = form.text("fournisseur", 150),
                      .state = "brouillon",
                      .notes = form.text("notes", 500)};
    const Json& lines = jsonAt(call.request.body, "lignes");
    if (!lines.is_array() || lines.empty()) form.refuse("lignes", "Un achat porte au moins une ligne.");
    form.finish();
    // Lines are read after the header has passed. A refused line leaves the function before the
    // purchase is stored, so no half-filled draft remains.
    for (const Json& line : lines) purchase.lines.push_back(lineIn(shop, line));
    // Done once all the lines have passed; the name that comes back replaces the one typed.
    purchase.supplier = supplierCalled(shop, purchase.supplier);
    shop.purchases.push_back(purchase);
    return created("Achat enregistré.", purchaseJson(shop, purchase));
}

// Looks through every shop of the world, not just the buyer's. A device that is no longer here
// doesn't count, so a phone that has left can be bought in again.
bool isHeldSomewhere(const World& world, const QString& number) {
    return std::any_of(world.shops.begin(), world.shops.end(), [&](const Shop& shop) {
        return std::any_of(shop.devices.begin(), shop.devices.end(),
                           [&](const Device& device) { return device.imei == number && device.isHere(); });
    });
}

// Each number is told under its line.
void enter(Call& call, Shop& shop, const Purchase& purchase, PurchaseLine& line) {
    // Goods always arrive in the first depot, and takeOut looks for them there, so the shop needs
    // at least one depot and the two must agree.
    const Id depot = shop.depots.front().id;
    const Product& product = *find(shop.products, line.product);
    Movement cause = becauseOf("entree", "Achat", purchase.number);
    cause.party = purchase.supplier;
    cause.price = line.price;
    itemOf(shop, depot, line.product);
    // Goods without IMEI are only counted, so the line ends here and no devices are made.
    if (!product.hasImei) return changePieces(shop, depot, line.product, line.quantity, cause);

    const QStringList numbers = [&] {
        const Json& told = jsonAt(jsonAt(call.request.body, "imeis"), std::to_string(line.id).c_str());
        return told.is_array() ? told.get<QStringList>() : QStringList{};
    }();
    // The count must match exactly: for a quantity of 3, both 2 and 4 numbers are refused.
    if (numbers.size() != line.quantity)
        throw Refusal{422, QString("%1 : il manque des numéros IMEI.").arg(product.name)};
    std::vector<Device> devices;
    for (const QString& number : numbers) {
        if (isHeldSomewhere(call.world, number))
            throw Refusal{422, QString("L’appareil %1 est déjà en stock.").arg(number)};
        // The device's cost is what this line paid, while its selling price comes from the
        // product.
        Device device{shop.newId(), line.product, depot, number};
        device.condition = "neuf";
        device.cost = line.price;
        device.price = product.price;
        device.entered = now();
        device.supplier = purchase.supplier;
        devices.push_back(device);
        // Kept on the line so that a later cancellation takes out these very devices and not
        // others of the same product.
        line.devices.push_back(device.id);
    }
    // The devices go in together, after every number of the line has been checked.
    putIn(shop, depot, devices, cause);
}

// A copy is changed: a refusal half way leaves the shop as it was.
Answer validatePurchase(Call& call) {
    Shop shop = *call.shop;
    // Looked up in the copy, not in call.shop: changes to the original's purchase would be lost
    // when the copy replaces it.
    Purchase& purchase = named(call, shop.purchases);
    if (purchase.state != "brouillon") throw Refusal{422, "Cet achat n’est plus à valider."};
    Form form{call};
    const QString method = form.choice("mode_paiement", paymentMethods);
    // Without montant_paye nothing is paid, and the whole total becomes a debt.
    const Francs paid = form.has("montant_paye") ? form.amount("montant_paye", 0) : 0, total = purchase.total();
    if (paid > total) form.refuse("montant_paye", "Le montant payé dépasse le total de l’achat.");
    form.finish();
    // Comes after the form is finished, but can still refuse over an IMEI; the exception then
    // drops the copy with all that earlier lines brought in.
    for (PurchaseLine& line : purchase.lines) enter(call, shop, purchase, line);
    purchase.state = "valide";
    // Payment and debt add up to the total: 60000 paid on 100000 gives a payment of 60000 and a
    // debt of 40000. With nothing paid there is no payment, and with all paid no debt. The payment
    // names the purchase but not the debt, which is how oweAgain knows to raise that debt if the
    // payment is cancelled.
    if (paid > 0)
        shop.payments.push_back({.id = shop.newId(),
                                 .isIncoming = false,
                                 .amount = paid,
                                 .method = method,
                                 .date = now(),
                                 .purchase = purchase.id});
    if (paid < total)
        shop.debts.push_back({.id = shop.newId(),
                              .isOwedToShop = false,
                              .amount = total - paid,
                              .date = now().date(),
                              .party = purchase.supplier,
                              .purchase = purchase.id});
    // Built before the move, because purchase refers into the shop that is about to be moved from.
    const Json told = purchaseJson(shop, purchase);
    *call.shop = std::move(shop);
    return data(told);
}

// Of goods that came in before anybody noted which, any will do.
void takeOut(Shop& shop, const Purchase& purchase, PurchaseLine line) {
    // The line comes in by value because the search below may add devices to it; the stored
    // purchase must not change.
    const Movement cause = becauseOf("sortie", "Achat annulé", purchase.number);
    const StockItem& item = itemOf(shop, shop.depots.front().id, line.product);
    const Refusal sold{422, "Une partie de la marchandise est déjà vendue : cet achat ne s’annule plus."};
    if (!find(shop.products, line.product)->hasImei) {
        // Too few pieces left means that some were sold, so nothing of the line is taken.
        if (item.pieces < line.quantity) throw sold;
        return changePieces(shop, item.depot, line.product, -line.quantity, cause);
    }
    // Settled before the loop, which fills line.devices: testing emptiness inside would stop the
    // search after its first device.
    const bool isNoted = !line.devices.empty();
    for (const Device& device : shop.devices)
        if (!isNoted && device.product == line.product && device.state == "en_stock" &&
            int(line.devices.size()) < line.quantity)
            line.devices.push_back(device.id);
    // Fewer devices than the quantity means that the rest can no longer be found in stock.
    if (int(line.devices.size()) < line.quantity) throw sold;
    // Goes by id, not through shop.devices, since removeDevice changes the shop during the loop. A
    // noted device that has left stock refuses the whole cancellation, and devices already removed
    // come back because the caller works on a copy.
    for (const Id id : line.devices) {
        const Device* device = find(shop.devices, id);
        if (!device || device->state != "en_stock") throw sold;
        removeDevice(shop, id, cause);
    }
}

Answer cancelPurchase(Call& call) {
    Shop shop = *call.shop;
    Purchase& purchase = named(call, shop.purchases);
    if (purchase.state == "annule") throw Refusal{422, "Cet achat est déjà annulé."};
    // A draft never brought goods in, so only a validated purchase has any to give back.
    if (purchase.state == "valide")
        for (const PurchaseLine& line : purchase.lines) takeOut(shop, purchase, line);
    // Payments and debts are marked, not erased, so they remain in the shop's history.
    for (Payment& payment : shop.payments)
        if (payment.purchase == purchase.id) payment.isCancelled = true;
    for (Debt& debt : shop.debts)
        if (debt.purchase == purchase.id) debt.isCancelled = true;
    purchase.state = "annule";
    const Json told = purchaseJson(shop, purchase);
    *call.shop = std::move(shop);
    return data(told);
}

// --- Suppliers

struct Bought {
    // Running totals for one supplier; last stays empty until something has been added.
    int times = 0, pieces = 0;
    Francs amount = 0;
    std::optional<DateTime> last = {};

    void add(int count, Francs sum, const DateTime& date) {
        ++times;
        pieces += count;
        amount += sum;
        // Keeps the latest date whatever the order of the calls, as purchases and movements are
        // added one list after the other.
        if (!last || last->isBefore(date)) last = date;
    }
};

// By purchases, and by what came into stock without one.
Bought boughtFrom(const Shop& shop, const QString& supplier) {
    Bought bought;
    for (const Purchase& purchase : shop.purchases) {
        // Drafts and cancelled purchases don't count, since their goods are not in the shop.
        if (purchase.supplier != supplier || purchase.state != "valide") continue;
        int pieces = 0;
        for (const PurchaseLine& line : purchase.lines) pieces += line.quantity;
        bought.add(pieces, purchase.total(), purchase.date);
    }
    // Movements made for a purchase carry its number as reference and are skipped, or its goods
    // would count twice. An entry without reference adds its own amount: 3 pieces at 2000 add
    // 6000.
    for (const Movement& movement : shop.movements)
        if (movement.party == supplier && movement.type == "entree" && movement.reference.isEmpty())
            bought.add(movement.quantity, movement.quantity * movement.price, movement.date);
    return bought;
}

Answer listSuppliers(Call& call) {
    Json suppliers = Json::array();
    for (const Supplier& supplier : call.shop->suppliers) {
        if (!isFound(call.query("q"), {supplier.name, supplier.phone})) continue;
        // Summed again for each listing, so there is no stored total to keep in step when a
        // purchase is validated or cancelled.
        const Bought bought = boughtFrom(*call.shop, supplier.name);
        suppliers.push_back({{"id", supplier.id},
                             {"nom", supplier.name},
                             {"telephone", orNull(supplier.phone)},
                             {"entrees", bought.times},
                             {"appareils", bought.pieces},
                             {"montant", bought.amount},
                             {"dernier_achat", bought.last ? Json(moment(*bought.last)) : Json()}});
    }
    return data(suppliers);
}

// Shared by creation and change. The supplier is filled before form.finish() can refuse, so
// callers pass an object that isn't stored yet.
void read(const Call& call, Supplier& supplier) {
    Form form{call};
    supplier.name = form.requiredText("nom", 150);
    supplier.phone = form.text("telephone", 30);
    // The phone may be left out, but one that is given needs at least 9 local digits.
    if (!supplier.phone.isEmpty() && localDigits(supplier.phone).size() < 9)
        form.refuse("telephone", "Ce numéro est trop court.");
    form.finish();
}

Answer createSupplier(Call& call) {
    Supplier supplier{.id = call.shop->newId()};
    read(call, supplier);
    call.shop->suppliers.push_back(supplier);
    return done("Fournisseur enregistré.");
}

// Purchases, debts and movements know their supplier by name.
Answer changeSupplier(Call& call) {
    Supplier& supplier = named(call, call.shop->suppliers);
    // Edited apart from the stored supplier: a refused form then changes nothing, and the old name
    // remains at hand for the renaming.
    Supplier changed = supplier;
    read(call, changed);
    const auto rename = [&](QString& name) {
        if (name == supplier.name) name = changed.name;
    };
    for (Purchase& purchase : call.shop->purchases) rename(purchase.supplier);
    for (Debt& debt : call.shop->debts) rename(debt.party);
    for (Movement& movement : call.shop->movements) rename(movement.party);
    for (Device& device : call.shop->devices) rename(device.supplier);
    // Must come last, since rename compares with supplier.name; set earlier, the old name would no
    // longer be found anywhere.
    supplier = changed;
    return done("Fournisseur enregistré.");
}

Answer deleteSupplier(Call& call) {
    // The id is copied out because erasing shifts the suppliers under the reference. Purchases and
    // devices keep the name as text and are left alone.
    const Id id = named(call, call.shop->suppliers).id;
    std::erase_if(call.shop->suppliers, [id](const Supplier& supplier) { return supplier.id == id; });
    return done("Fournisseur supprimé.");
}

}  // namespace

const Routes purchaseRoutes{
    {"GET /achats", listPurchases, Access::Member, "stock"},
    {"POST /achats", createPurchase, Access::Member, "stock"},
    {"GET /achats/:id", showPurchase, Access::Member, "stock"},
    {"POST /achats/:id/valider", validatePurchase, Access::Member, "stock"},
    {"POST /achats/:id/annuler", cancelPurchase, Access::Member, "stock"},
    {"GET /fournisseurs", listSuppliers, Access::Member, "stock"},
    {"POST /fournisseurs", createSupplier, Access::Member, "stock"},
    {"PUT /fournisseurs/:id", changeSupplier, Access::Member, "stock"},
    {"DELETE /fournisseurs/:id", deleteSupplier, Access::Member, "stock"},
};

}  // namespace server
