/*
 * Serves a shop's depots, items, movements, devices and products, and records goods that come in,
 * go out or are counted. A product's hasImei decides how its stock is held: as a number of pieces
 * on a StockItem, or as one Device record each. The paged lists gather pointers into the shop and
 * hand them to pageOf with a function that makes a row. The movement handlers read the request
 * through movementIn, which ends its checks before anything moves, then act through changePieces,
 * putIn or takeDevices with a Movement as the cause, and answer with movedItem.
 */
#include <set>
#include <unordered_map>

#include "engine/clock.h"
#include "tests/service/goods.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// The depots, their goods and how these moved, the devices by number, and the catalogue.
namespace server {

namespace {

Answer listDepots(Call& call) {
    Json depots = Json::array();
    for (const Depot& depot : call.shop->depots) {
        // Counts item records, not pieces: a depot whose one item has 40 pieces gives 1.
        const auto isHere = [&](const StockItem& item) { return item.depot == depot.id; };
        depots.push_back({{"id", depot.id},
                          {"nom", depot.name},
                          {"emplacement", orNull(depot.location)},
                          {"par_defaut", depot.isDefault},
                          {"articles_count", std::count_if(call.shop->stock.begin(), call.shop->stock.end(), isHere)}});
    }
    return data(depots);
}

Answer listItems(Call& call) {
    const Shop& shop = *call.shop;
    const Depot& depot = named(call, call.shop->depots);
    std::vector<const StockItem*> found;
    std::unordered_map<Id, const Product*> products;  // of thousands
    for (const Product& product : shop.products) products[product.id] = &product;
    for (const StockItem& item : shop.stock) {
        // at() throws on an id it lacks, so a stock item must name a product that is still in the
        // shop.
        const Product& product = *products.at(item.product);
        if (item.depot == depot.id && isFound(call.query("q"), {product.name, product.model}) &&
            (!call.isSet("alerte") || shop.isLow(item)))
            found.push_back(&item);
    }
    return data(pageOf(call, found, [&](const StockItem* item) { return itemJson(shop, *item); }).flat());
}

Answer listLowItems(Call& call) {
    Json low = Json::array();
    for (const StockItem& item : call.shop->stock)
        if (call.shop->isLow(item)) low.push_back(itemJson(*call.shop, item));
    return data(low);
}

Answer listMovements(Call& call) {
    const Shop& shop = *call.shop;
    const Depot& depot = named(call, call.shop->depots);
    // A missing or unreadable number becomes 0, which below means all products.
    const Id product = call.query("produit_id").toLongLong();
    std::vector<const Movement*> found;
    for (auto movement = shop.movements.rbegin(); movement != shop.movements.rend(); ++movement)
        if (movement->depot == depot.id && (product == 0 || movement->product == product)) found.push_back(&*movement);
    // The return type is spelled out because a braced list alone gives a lambda nothing to deduce
    // it from. A known client takes precedence over the party's name; with neither, tiers_type is
    // null.
    const auto told = [&](const Movement* movement) -> Json {
        const Client* client = find(shop.clients, movement->client);
        return {{"id", movement->id},
                {"type", movement->type},
                {"quantite", movement->quantity},
                {"quantite_avant", movement->before},
                {"quantite_apres", movement->after},
                {"prix_unitaire", movement->price},
                {"motif", orNull(movement->reason)},
                {"reference", orNull(movement->reference)},
                {"tiers_type", client                      ? Json("client")
                               : movement->party.isEmpty() ? Json()
                                                           : Json("fournisseur")},
                {"tiers_nom", orNull(client ? client->name : movement->party)},
                {"client_id", orNull(movement->client)},
                {"date_mouvement", moment(movement->date)},
                {"produit", productJson(shop, movement->product)}};
    };
    return data(pageOf(call, found, told).withMeta());
}

// A product's pieces, by what came in on the same day at the same price.
Answer showItem(Call& call) {
    const Shop& shop = *call.shop;
    const Depot& depot = named(call, call.shop->depots);
    const Product& product = named(call, call.shop->products, 1);
    // Used as it is when the depot keeps no record of the product; a kept record, copied over it
    // below, replaces it. It is a local, so asking for the page adds nothing to the stock.
    StockItem item{0, depot.id, product.id};
    for (const StockItem& kept : shop.stock)
        if (kept.depot == depot.id && kept.product == product.id) item = kept;

    // Only sold devices are left out; one in a state such as "perdu" stays in the lots.
    std::vector<const Device*> devices;
    for (const Device& device : shop.devices)
        if (device.depot == depot.id && device.product == product.id && device.state != "vendu")
            devices.push_back(&device);
    // Newest entry first. The grouping below compares a device only with the last lot, so devices
    // of one entry have to lie side by side; the stable sort also keeps their order within it.
    std::stable_sort(devices.begin(), devices.end(),
                     [](const Device* a, const Device* b) { return b->entered.isBefore(a->entered); });
    int withoutImei = 0;
    Json lots = Json::array();
    for (const Device* device : devices) {
        const Json entry = moment(device->entered);
        // A new lot starts where the entry moment or the cost changes: devices of one entry that
        // cost 500, 500 and 600 give a lot of 2 and a lot of 1. The lot's selling price is that of
        // its first device.
        if (lots.empty() || lots.back()["date_entree"] != entry || lots.back()["prix_achat"] != device->cost)
            lots.push_back({{"prix_achat", device->cost},
                            {"prix_vente", device->price},
                            {"date_entree", entry},
                            {"nombre", 0},
                            {"sans_imei", 0},
                            {"appareils", Json::array()}});
        Json& lot = lots.back();
        lot["nombre"] = lot["nombre"].get<int>() + 1;
        lot["sans_imei"] = lot["sans_imei"].get<int>() + device->imei.isEmpty();
        lot["appareils"].push_back(deviceJson(*device));
        withoutImei += device->imei.isEmpty();
    }
    // Loose pieces carry neither a date nor prices of their own, so they form one last lot at the
    // product's prices and count wholly as without a number.
    if (item.pieces > 0)
        lots.push_back({{"prix_achat", product.cost},
                        {"prix_vente", product.price},
                        {"date_entree", nullptr},
                        {"nombre", item.pieces},
                        {"sans_imei", item.pieces},
                        {"appareils", Json::array()}});
    // The summary parts the devices by whether they have a number: 5 devices, 2 of them without
    // one, and 3 loose pieces give 3 under appareils and 5 under sans_imei.
    return data({{"produit", productJson(shop, product.id)},
                 {"resume",
                  {{"quantite", shop.quantity(item)},
                   {"quantite_reservee", shop.reserved(item)},
                   {"quantite_minimale", item.threshold},
                   {"cout_moyen", shop.averageCost(item)},
                   {"valeur", shop.quantity(item) * shop.averageCost(item)},
                   {"appareils", devices.size() - withoutImei},
                   {"sans_imei", withoutImei + item.pieces}}},
                 {"lots", lots}});
}

Answer listSupplierNames(Call& call) {
    const Depot& depot = named(call, call.shop->depots);
    std::set<QString> names;
    for (const Movement& movement : call.shop->movements)
        if (movement.depot == depot.id && !movement.party.isEmpty()) names.insert(movement.party);
    return data(Json(names));
}

// The other shops that this account may send goods to.
Answer listDestinations(Call& call) {
    Json destinations = Json::array();
    for (const Membership& membership : call.account->memberships) {
        // The result of find() is used without a test, so a membership has to name a shop that
        // exists. The current shop is skipped, and another one is offered only through its default
        // depot.
        const Shop& shop = *find(call.world.shops, membership.shop);
        if (shop.id == call.shop->id) continue;
        for (const Depot& depot : shop.depots)
            if (depot.isDefault) destinations.push_back({{"stock_id", depot.id}, {"boutique", shop.name}});
    }
    return data(destinations);
}

Answer listDevices(Call& call) {
    const QString state = call.query("statut");
    std::vector<const Device*> found;
    for (const Device& device : call.shop->devices)
        if (!device.imei.isEmpty() && isFound(call.query("q"), {device.imei}) &&
            (state.isEmpty() || device.state == state))
            found.push_back(&device);
    std::stable_sort(found.begin(), found.end(),
                     [](const Device* a, const Device* b) { return b->entered.isBefore(a->entered); });
    const auto told = [&](const Device* device) {
        Json row = deviceJson(*device);
        row["prix_achat"] = QString("%1.00").arg(device->cost);  // a decimal column comes as text
        row["produit"] = productJson(*call.shop, device->product);
        return row;
    };
    return {pageOf(call, found, told).withMeta()};
}

// Looks a number up in all shops. Only the shop that holds the device learns who holds it.
Answer checkNumber(Call& call) {
    const QString number = call.query("numero");
    for (const Shop& shop : call.world.shops) {
        // The latest one: a device that was sold may have come back since.
        const auto device = std::find_if(shop.devices.rbegin(), shop.devices.rend(), [&](const Device& device) {
            // Without the test for an empty number, a search for nothing would match the devices
            // that have none.
            return !number.isEmpty() && device.imei == number;
        });
        if (device == shop.devices.rend()) continue;
        const Product& product = *find(shop.products, device->product);
        const Brand* brand = find(shop.brands, product.brand);
        const bool isOurs = shop.id == call.shop->id;
        Json told = {{"connu", true},
                     {"statut", device->state},
                     {"produit", product.name},
                     {"marque", brand ? Json(brand->name) : Json()},
                     {"premiere_entree", moment(device->entered)},
                     {"nombre_transactions", device->state == "vendu" ? 2 : 1},
                     {"detenteur", isOurs ? Json(shop.name) : Json()},
                     {"ma_vente", nullptr},
                     {"mon_achat", nullptr}};
        // For another shop's device the answer ends here, before cost, supplier and buyer are
        // added; detenteur is null in that case too.
        if (!isOurs) return data(told);
        told["mon_achat"] = {{"date", moment(device->entered)},
                             {"fournisseur", orNull(device->supplier)},
                             {"prix", device->cost},
                             {"hors_stock", false}};
        // Runs through all sales without stopping, so if the number was sold more than once, the
        // sale latest in the list is the one shown.
        for (const Sale& sale : shop.sales)
            for (const SaleLine& line : sale.lines)
                if (!sale.isCancelled && line.imeis.contains(number))
                    told["ma_vente"] = {{"date", moment(sale.date)},
                                        {"prix", line.price},
                                        {"vente_id", sale.id},
                                        {"numero_vente", sale.number},
                                        {"client", personJson(find(shop.clients, sale.client))},
                                        {"toujours_chez_le_client", device->state == "vendu"},
                                        {"garantie", nullptr}};
        return data(told);
    }
    return data({{"connu", false}});
}

// The first eight digits of a number tell the model, whichever shop has entered it.
Answer recogniseModel(Call& call) {
    const QString number = call.parameters[0];
    Json told = {
        {"imei", number}, {"tac", number.left(8)}, {"source", "catalogue"}, {"marque", nullptr}, {"modele", nullptr}};
    for (const Shop& shop : call.world.shops)
        for (const Device& device : shop.devices) {
            // Shorter numbers are passed over because they would match too much: an empty one is
            // the start of any text. From eight digits on only the first eight count, so two
            // numbers that both begin with 12345678 find the same model.
            if (number.size() < 8 || !device.imei.startsWith(number.left(8))) continue;
            const Json product = productJson(shop, device.product);
            told["marque"] = product["marque"];
            told["modele"] = product["nom"];
            told["couleurs"] = product["couleurs"];
            told["variantes"] = Json::array();
            // The matched device may belong to another shop, while the caller works with its own
            // products; the variants are therefore the calling shop's products of the same name.
            for (const Product& variant : call.shop->products)
                if (variant.name == jsonText(product["nom"]))
                    told["variantes"].push_back(productJson(*call.shop, variant.id));
            told["capacites"] =
                Json::array({{{"stockage", product["stockage"]}, {"unite_stockage", product["unite_stockage"]}}});
            return data(told);
        }
    return data(told);
}

Answer listProducts(Call& call) {
    std::vector<const Product*> found;
    for (const Product& product : call.shop->products)
        if (isFound(call.query("q"), {product.name, product.model})) found.push_back(&product);
    return data(
        pageOf(call, found, [&](const Product* product) { return productJson(*call.shop, product->id); }).flat());
}

Answer createProduct(Call& call) {
    Form form{call};
    Shop& shop = *call.shop;
    Product product{.id = shop.newId(),
                    .name = form.requiredText("nom", 150),
                    .hasImei = form.truth("suivi_imei").value_or(false),
                    .category = form.id("categorie_id")};
    if (form.has("stockage")) product.storage = int(form.amount("stockage"));
    if (product.category && !find(shop.categories, product.category))
        form.refuse("categorie_id", "Ce rayon n’existe pas.");
    const QString brand = form.text("marque", 80);
    // The brand and the product are added only after this point, so a refused form leaves neither
    // behind.
    form.finish();
    // A brand typed with other capitals is taken as the known one, which keeps the list free of
    // doubles; only a name that is new and not empty adds a brand.
    const auto known = std::find_if(shop.brands.begin(), shop.brands.end(), [&](const Brand& each) {
        return each.name.compare(brand, Qt::CaseInsensitive) == 0;
    });
    if (known != shop.brands.end())
        product.brand = known->id;
    else if (!brand.isEmpty())
        product.brand = shop.brands.emplace_back(Brand{shop.newId(), brand}).id;
    shop.products.push_back(product);
    return created("Produit créé.", productJson(shop, product.id));
}

// --- Movements

[[noreturn]] void refuse(const QString& field, const QString& message) {
    // Serves refusals that depend on the stock and so come after the form is finished. The same
    // message goes out for the request and for the field.
    throw Refusal{422, message, {{field.toStdString(), Json::array({message})}}};
}

// What the movement handlers have in common, once checked. It refers to the shop's own depot and
// product, so it must not outlive them or a change of those lists.
struct MovementForm {
    Depot& depot;
    const Product& product;
    int quantity;
    Francs price;
    Movement cause;
};

// least is the lowest quantity allowed: 1 for goods in or out, 0 for a count, since a shelf may be
// found empty.
MovementForm movementIn(Call& call, const QString& type, Francs least) {
    Form form{call};
    Depot& depot = named(call, call.shop->depots);
    const Product* product = find(call.shop->products, form.id("produit_id"));
    if (!product) form.refuse("produit_id", "Ce produit n’existe pas.");
    const int quantity = int(form.amount("quantite", least));
    Movement cause = becauseOf(type, form.text("motif", 150), {}, form.id("client_id"));
    cause.party = form.text("tiers_nom", 150);
    // A price left out falls back on the product's cost. The product may be null here, as its
    // refusal takes effect only at finish(); hence the last 0, and hence no *product before that
    // call.
    cause.price = form.has("prix_unitaire") ? form.amount("prix_unitaire", 0) : product ? product->cost : 0;
    form.finish();
    return {depot, *product, quantity, cause.price, cause};
}

Answer movedItem(Call& call, const MovementForm& form) {
    return data(itemJson(*call.shop, itemOf(*call.shop, form.depot.id, form.product.id)));
}

// Pieces without a number have no prices of their own, unlike devices: the product has one average cost and one price.
void takePrices(Call& call, const MovementForm& form) {
    Product& product = *find(call.shop->products, form.product.id);
    const int before = itemOf(*call.shop, form.depot.id, product.id).pieces;
    // An average weighted by pieces: 10 at 100 and 5 more at 160 give 1800 / 15 = 120. It needs
    // the count from before the entry, so enterStock calls this ahead of changePieces. The
    // quantity is at least 1, which keeps the divisor above zero.
    product.cost = (before * product.cost + form.quantity * form.price) / (before + form.quantity);
    if (const Json& price = jsonAt(call.request.body, "prix_vente"); price.is_number())
        product.price = price.get<Francs>();
}

Answer enterStock(Call& call) {
    MovementForm form = movementIn(call, "entree", 1);
    form.cause.party = supplierCalled(*call.shop, form.cause.party);
    if (!form.product.hasImei) {
        takePrices(call, form);
        changePieces(*call.shop, form.depot.id, form.product.id, form.quantity, form.cause);
        return movedItem(call, form);
    }
    const Json& body = call.request.body;
    const Json& declared = jsonAt(body, "imeis");
    std::vector<Device> devices;
    const DateTime entered = now();  // they are one lot
    // The quantity decides how many devices come in, not the list of numbers: 3 with one number
    // declared makes one numbered device and two without. Entries beyond the quantity are not
    // read.
    for (int i = 0; i < form.quantity; ++i) {
        const Json& told = declared.is_array() && i < int(declared.size()) ? declared[i] : Json{};
        Device device{call.shop->newId(), form.product.id, form.depot.id, jsonText(jsonAt(told, "numero"))};
        device.colour = jsonText(jsonAt(body, "couleur"));
        device.condition = jsonText(jsonAt(told.contains("etat") ? told : body, "etat"));
        device.photo = jsonText(jsonAt(body, "photo"));
        if (const Json& battery = jsonAt(body, "batterie"); battery.is_number()) device.battery = battery.get<int>();
        for (const Json& defect : jsonAt(body, "defauts")) device.defects += jsonText(defect);
        // A device's own purchase price wins over the one for the whole entry. The null test must
        // come first, since [] on a const Json needs the key to exist.
        device.cost = jsonAt(told, "prix_achat").is_null() ? form.price : told["prix_achat"].get<Francs>();
        device.price = jsonAt(body, "prix_vente").is_null() ? form.product.price : body["prix_vente"].get<Francs>();
        device.entered = entered;
        device.supplier = form.cause.party;
        // Devices without a number are exempt, as any two of them would look alike. The checks run
        // before putIn, so a clash on the third device, reported as imeis.2.numero, stores none of
        // the first two.
        for (const Device& other : call.shop->devices)
            if (!device.imei.isEmpty() && other.imei == device.imei && other.isHere())
                refuse(QString("imeis.%1.numero").arg(i),
                       QString("L’appareil %1 est déjà dans votre stock.").arg(device.imei));
        devices.push_back(device);
    }
    putIn(*call.shop, form.depot.id, devices, form.cause);
    return movedItem(call, form);
}

// Of devices, those whose number nobody has noted leave first.
void changeCount(Shop& shop, const MovementForm& form, int change) {
    if (!form.product.hasImei) return changePieces(shop, form.depot.id, form.product.id, change, form.cause);
    std::vector<Device> found;
    // A rise adds devices without a number, at the product's prices; for a change of 0 or less
    // this loop does not run.
    for (int i = 0; i < change; ++i)
        found.push_back({.id = shop.newId(),
                         .product = form.product.id,
                         .depot = form.depot.id,
                         .cost = form.product.cost,
                         .price = form.product.price,
                         .entered = now()});
    if (!found.empty()) return putIn(shop, form.depot.id, found, form.cause);
    std::vector<Id> leaving;
    // Two rounds, first without and then with a number: a change of -3 with 2 unnumbered and 5
    // numbered devices takes the 2 and then 1. The ids are gathered first, so the list is not
    // changed while it is walked.
    for (const bool isNumbered : {false, true})
        for (const Device& device : shop.devices)
            if (device.depot == form.depot.id && device.product == form.product.id && device.state == "en_stock" &&
                !device.imei.isEmpty() == isNumbered && std::ssize(leaving) < -change)
                leaving.push_back(device.id);
    takeDevices(shop, form.depot.id, form.product.id, leaving, form.cause);
}

Answer takeOut(Call& call) {
    const MovementForm form = movementIn(call, "sortie", 1);
    Shop& shop = *call.shop;
    const StockItem& item = itemOf(shop, form.depot.id, form.product.id);
    // Reserved pieces may not leave: of 10 with 3 reserved, 7 are available and a request for 8 is
    // refused. The test has to come before changeCount, which does not look at what is reserved.
    const int available = shop.quantity(item) - shop.reserved(item);
    if (form.quantity > available) refuse("quantite", QString("Il n’en reste que %1 en stock.").arg(available));
    changeCount(shop, form, -form.quantity);
    return movedItem(call, form);
}

Answer countStock(Call& call) {
    const MovementForm form = movementIn(call, "ajustement", 0);
    const StockItem& item = itemOf(*call.shop, form.depot.id, form.product.id);
    // The form gives the total found, not a difference: 7 counted where 10 are recorded is a
    // change of -3, 12 is one of 2.
    changeCount(*call.shop, form, form.quantity - call.shop->quantity(item));
    return movedItem(call, form);
}

Answer listCategories(Call& call) {
    Json categories = Json::array();
    for (const Category& category : call.shop->categories)
        categories.push_back({{"id", category.id}, {"nom", category.name}, {"slug", category.slug}});
    return data(categories);
}

}  // namespace

// The order of the :id parts matters: named(call, list) reads the first, which is the depot, and
// named(call, list, 1) the second.
const Routes stockRoutes{
    {"GET /stocks", listDepots, Access::Member, "stock ventes"},
    {"GET /stocks/alertes", listLowItems, Access::Member, "stock"},
    {"GET /stocks/destinations", listDestinations, Access::Member, "stock"},
    {"GET /stocks/:id/articles", listItems, Access::Member, "stock ventes"},
    {"GET /stocks/:id/articles/:id/appareils", showItem, Access::Member, "stock ventes"},
    {"GET /stocks/:id/mouvements", listMovements, Access::Member, "stock"},
    {"POST /stocks/:id/entrer", enterStock, Access::Member, "stock"},
    {"POST /stocks/:id/sortir", takeOut, Access::Member, "stock"},
    {"POST /stocks/:id/ajuster", countStock, Access::Member, "stock"},
    {"GET /stocks/:id/fournisseurs", listSupplierNames, Access::Member, "stock"},
    {"GET /imeis", listDevices, Access::Member, "stock ventes"},
    {"GET /imeis/verifier", checkNumber, Access::Member, "stock ventes"},
    {"GET /catalogue/depuis-imei/:numero", recogniseModel},
    {"GET /catalogue/produits", listProducts},
    {"POST /catalogue/produits", createProduct, Access::Member, "stock"},
    {"GET /catalogue/categories", listCategories},
};

}  // namespace server
