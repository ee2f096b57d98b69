/*
 * Changes what the sample shops have in stock and writes down a movement for it. The public
 * functions work out which devices or pieces are meant, then hand the change to moved(), which
 * counts before and after it. Goods sold off stock are the exception: they add or erase devices
 * without a movement. A cause from becauseOf() carries the type, reason, reference and client, and
 * of() adds the depot, product and price.
 */
#include "tests/service/goods.h"

#include "engine/clock.h"
#include "tests/service/route.h"

namespace server {

namespace {

// Does what changes the stock, and tells the movement how much there was before and after.
void moved(Shop& shop, Movement movement, const std::function<void()>& change) {
    movement.id = shop.newId();
    movement.date = now();
    // The count must be taken before change() runs, and again after it. The quantity has no sign:
    // 5 before and 3 after give 2, and the direction shows only in before and after. A change that
    // leaves the count alone is still noted, with quantity 0.
    movement.before = shop.quantity(itemOf(shop, movement.depot, movement.product));
    change();
    movement.after = shop.quantity(itemOf(shop, movement.depot, movement.product));
    movement.quantity = std::abs(movement.after - movement.before);
    shop.movements.push_back(movement);
}

Movement of(const Movement& cause, Id depot, Id product, Francs price) {
    Movement movement = cause;
    movement.depot = depot;
    movement.product = product;
    movement.price = price;
    return movement;
}

// The message appears twice, as the refusal's own and under "lignes", as the error of that field.
Refusal refused(const QString& message) { return {422, message, {{"lignes", Json::array({message})}}}; }

// An empty imei finds a device that has no number yet.
Device* deviceWhere(Shop& shop, Id product, const QString& state, const QString& imei) {
    for (Device& device : shop.devices)
        if (device.product == product && device.state == state && device.imei == imei) return &device;
    return nullptr;
}

// A number that nobody has noted yet belongs to one of the devices without.
Device& deviceToSell(Shop& shop, Id product, const QString& imei) {
    // A device in stock with this very number comes first. Failing that, a number found on any
    // device, even of another product or already sold, is refused. Only a number that is new to
    // the shop is written onto a device without one, which is then sold under it.
    if (Device* device = deviceWhere(shop, product, "en_stock", imei)) return *device;
    const bool isKnown = std::any_of(shop.devices.begin(), shop.devices.end(),
                                     [&](const Device& device) { return !imei.isEmpty() && device.imei == imei; });
    Device* unnamed = isKnown ? nullptr : deviceWhere(shop, product, "en_stock", {});
    if (isKnown) throw refused(QString("L’appareil %1 n’est plus en stock.").arg(imei));
    if (!unnamed) throw refused("Il n’y a plus assez d’appareils de ce modèle en stock.");
    unnamed->imei = imei;
    return *unnamed;
}

// Bought elsewhere for this sale: it was never in stock, and its number is remembered as sold.
void sellOffStock(Shop& shop, const SaleLine& line) {
    // Only numbered phones leave a trace: a line of two with one number adds one device. It is put
    // under the first depot, though it never lay there.
    for (const QString& imei : line.imeis) {
        Device device{shop.newId(), line.product, shop.depots.front().id, imei};
        device.cost = line.cost;
        device.price = line.price;
        device.entered = now();
        device.supplier = line.supplier;
        device.state = "vendu";
        shop.devices.push_back(device);
    }
}

}  // namespace

Movement becauseOf(const QString& type, const QString& reason, const QString& reference, MaybeId client) {
    Movement cause{};
    cause.type = type;
    cause.reason = reason;
    cause.reference = reference;
    cause.client = client;
    return cause;
}

// Adds the item when the depot has none for this product, so even a call that only wants to read
// can change the shop's stock.
StockItem& itemOf(Shop& shop, Id depot, Id product) {
    for (StockItem& item : shop.stock)
        if (item.depot == depot && item.product == product) return item;
    return shop.stock.emplace_back(StockItem{shop.newId(), depot, product});
}

void sell(Shop& shop, SaleLine& line, const Movement& cause) {
    if (line.isOffStock) return sellOffStock(shop, line);
    const Product& product = *find(shop.products, line.product);
    // The cost is written back to the caller's line. For products with numbers the device's own
    // cost replaces it below, and with several devices that of the last one stays.
    line.cost = product.cost;
    if (product.hasImei) {
        for (int i = 0; i < line.quantity; ++i) {
            // value(i) is empty past the end of the list, so a phone sold without its number takes
            // a device that has none.
            Device& device = deviceToSell(shop, line.product, line.imeis.value(i));
            line.cost = device.cost;
            moved(shop, of(cause, device.depot, line.product, line.price), [&] { device.state = "vendu"; });
        }
        return;
    }
    // Empties the depots in their order. If 5 are wanted and two depots hold 2 and 1, it takes 2,
    // then 1; left is 2, and the refusal names 5 - 2 = 3.
    int left = line.quantity;
    for (const Depot& depot : shop.depots) {
        if (left == 0) break;  // a depot that never kept it isn't out of it now
        const int taken = std::min(left, itemOf(shop, depot.id, line.product).pieces);
        if (taken > 0)
            changePieces(shop, depot.id, line.product, -taken, of(cause, depot.id, line.product, line.price));
        left -= taken;
    }
    if (left > 0)
        throw refused(QString("%1 : il n’en reste que %2 en stock.").arg(product.name).arg(line.quantity - left));
}

void takeBack(Shop& shop, const SaleLine& line, const Movement& cause) {
    if (line.isOffStock) {
        // Undoes sellOffStock(): these devices were added for the sale alone, so they vanish
        // instead of going into stock.
        std::erase_if(shop.devices, [&](const Device& device) { return line.imeis.contains(device.imei); });
        return;
    }
    // Pieces all return to the first depot, even if the sale drew them from several.
    if (!find(shop.products, line.product)->hasImei)
        return changePieces(shop, shop.depots.front().id, line.product, line.quantity, cause);
    // Devices go back to the depot noted on them. One that is not found as sold is passed over
    // without a movement.
    for (int i = 0; i < line.quantity; ++i)
        if (Device* device = deviceWhere(shop, line.product, "vendu", line.imeis.value(i)))
            moved(shop, of(cause, device->depot, line.product, line.price), [&] { device->state = "en_stock"; });
}

// Needs at least one device, and all of the same product: a single movement covers them, with the
// first one's product and cost.
void putIn(Shop& shop, Id depot, std::vector<Device> devices, const Movement& cause) {
    const Device& first = devices.front();
    moved(shop, of(cause, depot, first.product, first.cost),
          [&] { shop.devices.insert(shop.devices.end(), devices.begin(), devices.end()); });
}

// The cause decides what becomes of them: with a client they count as sold, without one as lost.
// The ids must exist in the shop.
void takeDevices(Shop& shop, Id depot, Id product, const std::vector<Id>& devices, const Movement& cause) {
    moved(shop, of(cause, depot, product, cause.price), [&] {
        for (const Id device : devices) find(shop.devices, device)->state = cause.client ? "vendu" : "perdu";
    });
}

// A negative change takes pieces out, as sell() does with -taken.
void changePieces(Shop& shop, Id depot, Id product, int change, const Movement& cause) {
    moved(shop, of(cause, depot, product, cause.price), [&] { itemOf(shop, depot, product).pieces += change; });
}

void changeDevice(Shop& shop, Id device, const Movement& cause, const std::function<void(Device&)>& change) {
    Device* found = find(shop.devices, device);
    if (!found) throw Refusal{404, "Cet appareil n’existe pas ou plus."};
    // Depot, product and cost are read before the change runs, so the movement describes the
    // device as it was, and change may even remove it.
    moved(shop, of(cause, found->depot, found->product, found->cost), [&] { change(*found); });
}

void removeDevice(Shop& shop, Id device, const Movement& cause) {
    // The device passed in is ignored and looked up by id, as erasing shifts or destroys what the
    // reference leads to.
    changeDevice(shop, device, cause, [&](Device&) {
        std::erase_if(shop.devices, [device](const Device& each) { return each.id == device; });
    });
}

namespace {

// The same product as another shop knows it.
Id productIn(Shop& shop, const Shop& origin, const Product& product) {
    // Ids differ from shop to shop, so name and storage identify a product. A copy gets a new id;
    // its brand is matched by name and its category by slug, and either stays empty when this shop
    // has no equal.
    for (const Product& known : shop.products)
        if (known.name == product.name && known.storage == product.storage) return known.id;
    Product copy = product;
    copy.id = shop.newId();
    copy.brand.reset();
    copy.category.reset();
    if (const Brand* brand = find(origin.brands, product.brand))
        for (const Brand& known : shop.brands)
            if (known.name == brand->name) copy.brand = known.id;
    if (const Category* category = find(origin.categories, product.category))
        for (const Category& known : shop.categories)
            if (known.slug == category->slug) copy.category = known.id;
    return shop.products.emplace_back(copy).id;
}

}  // namespace

void transfer(Shop& from, Id depot, Id product, int quantity, Shop& to, Id destination) {
    const Product& sent = *find(from.products, product);
    const StockItem& item = itemOf(from, depot, product);
    // Reserved goods can't leave: 5 in stock with 2 reserved let 3 go. The check comes before
    // productIn(), so that a refused transfer adds no product to the other shop.
    if (quantity > from.quantity(item) - from.reserved(item))
        throw Refusal{422, "Il n’y en a plus assez en stock.", Json::object()};
    const Id received = productIn(to, from, sent);
    const Movement leaving = becauseOf("transfert", "Envoyé à " + to.name);
    const Movement arriving = becauseOf("transfert", "Reçu de " + from.name);
    if (!sent.hasImei) {
        changePieces(from, depot, product, -quantity, leaving);
        return changePieces(to, destination, received, quantity, arriving);
    }
    std::vector<Device> devices;
    moved(from, of(leaving, depot, product, sent.cost), [&] {
        std::erase_if(from.devices, [&](const Device& device) {
            // The devices gathered so far serve as the counter, so no more than quantity leave.
            // Each is copied before the erasure drops it.
            const bool goes = int(devices.size()) < quantity && device.depot == depot && device.product == product &&
                              device.state == "en_stock";
            if (goes) devices.push_back(device);
            return goes;
        });
    });
    for (Device& device : devices) {
        // The other shop numbers its devices and products itself, so the old ids would mean
        // something else there.
        device.id = to.newId();
        device.depot = destination;
        device.product = received;
    }
    putIn(to, destination, devices, arriving);
}

QString supplierCalled(Shop& shop, const QString& name) {
    // Case doesn't count, and the spelling already noted wins: "touba" gives back "Touba". An
    // empty name is never added.
    for (const Supplier& supplier : shop.suppliers)
        if (supplier.name.compare(name, Qt::CaseInsensitive) == 0) return supplier.name;
    if (!name.isEmpty()) shop.suppliers.push_back({shop.newId(), name});
    return name;
}

}  // namespace server
