/*
 * Edits what is already in stock, addressed by the depot as the first id of the path and, where
 * there is one, the device or product as the second. Form data is checked and finish() called
 * before the fields of a record are set. Descriptions and prices are then written straight to the
 * record, while changes of state or quantity go through shared functions such as changeDevice and
 * changePieces, which also take the cause of the movement.
 */
#include "tests/service/goods.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// Changes of what lies in stock: one device, one reference, or goods that go to another shop.
namespace server {

namespace {

// The device is searched in the whole shop, then has to lie in the depot of the path. The result
// refers into shop.devices, so it must not be used after that list changes.
Device& deviceNamed(Call& call) {
    Device& device = named(call, call.shop->devices, 1);
    if (device.depot != named(call, call.shop->depots).id) throw Refusal{404, "Cet appareil est dans un autre dépôt."};
    return device;
}

void checkNumber(const Call& call, Form& form, const Device& device, const QString& number) {
    // Text is allowed from 8 characters on, but a pure number must have 15: ten digits are
    // refused, while ten characters with a letter among them pass, as toLongLong() gives 0 for
    // them.
    const bool isShort = number.size() < 8 || (number.size() != 15 && number.toLongLong() > 0);
    if (isShort) form.refuse("numero_imei", "Ce numéro n’est pas valide.");
    // All shops are searched. The device itself is skipped, so sending its present number again is
    // no clash, and so are devices that are no longer here.
    for (const Shop& shop : call.world.shops)
        for (const Device& other : shop.devices)
            if (other.imei == number && other.id != device.id && other.isHere())
                form.refuse("numero_imei", "Ce numéro est déjà celui d’un autre appareil.");
}

Answer changeDeviceData(Call& call) {
    Device& device = deviceNamed(call);
    Form form{call};
    // The edits go to a copy, so a refusal further down leaves the device as it was.
    Device changed = device;
    if (form.has("prix_achat")) changed.cost = form.amount("prix_achat", 0);
    if (form.has("prix_vente")) changed.price = form.amount("prix_vente", 0);
    if (form.has("couleur")) changed.colour = form.text("couleur", 50);
    if (form.has("numero_imei")) checkNumber(call, form, device, changed.imei = form.text("numero_imei", 20));
    if (form.has("produit_id")) changed.product = form.id("produit_id").value_or(0);
    const Product* product = find(call.shop->products, changed.product);
    if (!product || !product->hasImei) form.refuse("produit_id", "Choisissez un modèle suivi par IMEI.");
    form.finish();
    // The result is dropped; the call is made so that the depot has an item for the product, which
    // the edit may have changed.
    itemOf(*call.shop, changed.depot, changed.product);
    device = changed;
    return data(deviceJson(device));
}

Answer changeNumber(Call& call) {
    Device& device = deviceNamed(call);
    Form form{call};
    const QString number = form.requiredText("numero_imei", 20);
    checkNumber(call, form, device, number);
    form.finish();
    device.imei = number;
    return data(deviceJson(device));
}

Answer changeState(Call& call) {
    // Only the id is kept, not the reference: changeDevice works on the shop, and the device is
    // looked up anew for the answer.
    const Id id = deviceNamed(call).id;
    Form form{call};
    const QString state = form.choice("statut", {"en_stock", "perdu", "sav"});
    form.finish();
    // en_stock is a return with the reason SAV, perdu an exit with the reason Perdu, and sav an
    // exit with the reason SAV.
    const Movement cause = becauseOf(state == "en_stock" ? "retour" : "sortie", state == "perdu" ? "Perdu" : "SAV");
    changeDevice(*call.shop, id, cause, [&](Device& device) { device.state = state; });
    return data(deviceJson(*find(call.shop->devices, id)));
}

Answer changeCondition(Call& call) {
    Device& device = deviceNamed(call);
    Form form{call};
    const QString battery = form.text("batterie");
    if (battery.toInt() < 0 || battery.toInt() > 100) form.refuse("batterie", "Entre 0 et 100 %.");
    form.finish();
    device.condition = form.text("etat");
    // An empty battery reads as 0 in the range test and passes, then is stored as no value rather
    // than as 0. Condition, battery and defects are replaced each time; the photo stays unless a
    // new one or retirer_photo is sent.
    device.battery = battery.isEmpty() ? std::nullopt : std::optional{battery.toInt()};
    device.defects.clear();
    const Json& defects = jsonAt(call.request.body, "defauts");
    for (size_t i = 0; defects.is_array() && i < defects.size(); ++i) device.defects += jsonText(defects[i]);
    if (call.request.files.contains("photo")) device.photo = call.world.keepFile(call.request.files["photo"]);
    if (form.has("retirer_photo")) device.photo.clear();
    return data(deviceJson(device));
}

Answer deleteDevice(Call& call) {
    removeDevice(*call.shop, deviceNamed(call).id, becauseOf("sortie", "Appareil supprimé"));
    return done("Appareil supprimé.");
}

Answer changeItem(Call& call) {
    Shop& shop = *call.shop;
    const Id depot = named(call, shop.depots).id;
    Product& product = named(call, shop.products, 1);
    if (product.hasImei) throw Refusal{422, "Ce modèle se modifie appareil par appareil."};
    Form form{call};
    if (form.has("nom") && form.text("nom").size() < 2) form.refuse("nom", "Ce nom est trop court.");
    const Francs quantity = form.has("quantite") ? form.amount("quantite", 0) : itemOf(shop, depot, product.id).pieces;
    const Francs cost = form.has("prix_achat") ? form.amount("prix_achat", 0) : product.cost;
    const Francs price = form.has("prix_vente") ? form.amount("prix_vente", 0) : product.price;
    form.finish();
    if (form.has("nom")) product.name = form.text("nom", 150);
    product.cost = cost;
    product.price = price;
    // The form gives the new total: 9 where 12 are held is a change of -3. A quantity left out
    // took the present count above, which gives 0 and skips changePieces.
    const int change = int(quantity) - itemOf(shop, depot, product.id).pieces;
    if (change != 0) changePieces(shop, depot, product.id, change, becauseOf("ajustement", "Article modifié"));
    StockItem& item = itemOf(shop, depot, product.id);
    item.photos.clear();
    for (const Json& photo : jsonAt(call.request.body, "photos")) item.photos.push_back(jsonText(photo));
    return data(itemJson(shop, item));
}

Answer setThreshold(Call& call) {
    const Id depot = named(call, call.shop->depots).id;
    Form form{call};
    const MaybeId product = form.id("produit_id");
    if (!find(call.shop->products, product)) form.refuse("produit_id", "Ce produit n’existe pas.");
    const Francs threshold = form.amount("quantite_minimale", 0);
    form.finish();
    itemOf(*call.shop, depot, *product).threshold = int(threshold);
    return done("Seuil enregistré.");
}

Answer transferGoods(Call& call) {
    const Id depot = named(call, call.shop->depots).id;
    Form form{call};
    const MaybeId product = form.id("produit_id"), destination = form.id("stock_destination_id");
    if (!find(call.shop->products, product)) form.refuse("produit_id", "Ce produit n’existe pas.");
    const Francs quantity = form.amount("quantite");
    Shop* receiver = nullptr;
    // The receiver must be another shop, own the destination depot and have this account as a
    // member. If no shop meets all three, the pointer stays null, which is refused before
    // *receiver is reached.
    for (Shop& shop : call.world.shops)
        if (shop.id != call.shop->id && find(shop.depots, destination) && call.world.membership(*call.account, shop.id))
            receiver = &shop;
    if (!receiver) form.refuse("stock_destination_id", "Cette boutique n’est pas la vôtre.");
    form.finish();
    transfer(*call.shop, depot, *product, int(quantity), *receiver, *destination);
    return done("Transfert enregistré.");
}

// Keeps the file and answers with what keepFile returns; no item or device is changed here.
Answer keepPhoto(Call& call) {
    if (!call.request.files.contains("photo")) throw Refusal{422, "Choisissez une photo."};
    return data({{"photo", call.world.keepFile(call.request.files["photo"])}});
}

}  // namespace

const Routes stockEditRoutes{
    {"POST /stocks/:id/appareils/:id/modifier", changeDeviceData, Access::Member, "stock"},
    {"POST /stocks/:id/appareils/:id/numero", changeNumber, Access::Member, "stock"},
    {"POST /stocks/:id/appareils/:id/statut", changeState, Access::Member, "stock"},
    {"POST /stocks/:id/appareils/:id/etat", changeCondition, Access::Member, "stock"},
    {"DELETE /stocks/:id/appareils/:id", deleteDevice, Access::Member, "stock"},
    {"POST /stocks/:id/articles/:id/modifier", changeItem, Access::Member, "stock"},
    {"POST /stocks/:id/seuil", setThreshold, Access::Member, "stock"},
    {"POST /stocks/:id/transferer", transferGoods, Access::Member, "stock"},
    {"POST /stocks/:id/photos", keepPhoto, Access::Member, "stock"},
};

}  // namespace server
