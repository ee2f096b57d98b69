/*
 * Sends changes of devices, references and thresholds, and transfers to another shop, to the
 * service. Edits hand editOnce the facts as typed, as the screen showed them and a function that
 * fetches them as they are now; shared helpers build these so that their keys match. Deleting goes
 * through changeOnce and transferring through recordOnce, with a test that recognises what has
 * already been done. Once the write has succeeded, noteChanged names the goods concerned, so that
 * the stock to sell from can follow; an exception before that skips it.
 */
#include "app/shop/services/stock_edits.h"

#include <set>

#include "app/core/write_once.h"
#include "app/kit/text_format.h"
#include "app/shop/services/imei.h"
#include "app/shop/services/stock.h"

namespace {

QString pathOf(qint64 stock) { return QString{"/stocks/%1"}.arg(stock); }
QString pathOf(qint64 stock, qint64 device) { return pathOf(stock) + QString{"/appareils/%1"}.arg(device); }

}  // namespace

// --- Devices

namespace {

QString devicesOf(qint64 stock, qint64 product) {
    return pathOf(stock) + QString{"/articles/%1/appareils"}.arg(product);
}

// A product's devices are spread over lots, so all lots are searched. The result is a copy and
// doesn't depend on the detail staying alive.
std::optional<AppareilModel> deviceIn(const DetailArticleModel& detail, qint64 id) {
    for (const LotModel& lot : detail.lots)
        for (const AppareilModel& device : lot.appareils)
            if (device.id == id) return device;
    return std::nullopt;
}

// Typed, shown and current facts of a device all pass through here, so that they can be compared
// key by key.
Json factsOf(const DeviceEntry& entry) {
    return {{"prix_achat", entry.prixAchat},
            {"prix_vente", entry.prixVente},
            {"couleur", entry.couleur},
            {"numero_imei", entry.numeroImei},
            {"produit_id", entry.produitId}};
}

// HTTP's status for something not found, given to the exceptions thrown here when a device or
// reference is no longer listed.
constexpr int gone = 404;
constexpr auto goneFromStock = "Cet appareil n’est plus dans ce stock.";

// Looks at both models, if the device changes its own.
Task<Json> factsNow(Providers providers, qint64 stock, qint64 id, std::set<qint64> products) {
    // Asks model by model and stops at the first that lists the device. That model becomes
    // produit_id in the facts, which shows whether a change of model has already taken place.
    for (const qint64 product : products) {
        const auto detail = co_await ApiClient{providers}.getFresh<DetailArticleModel>(devicesOf(stock, product));
        if (const auto device = deviceIn(detail, id)) co_return factsOf(entryOf(*device, product));
    }
    throw ApiException{goneFromStock, gone};
}

}  // namespace

// A missing colour or IMEI becomes empty text, the same as a form field left blank.
DeviceEntry entryOf(const AppareilModel& device, qint64 product) {
    return {device.prixAchat, device.prixVente, device.couleur.value_or(QString{}),
            device.numeroImei.value_or(QString{}), product};
}

// Loads the device as it is now. Gives the known one when it is no longer listed.
Task<AppareilModel> deviceNow(Providers providers, qint64 stock, qint64 product, AppareilModel device) {
    const auto detail = co_await ApiClient{providers}.getFresh<DetailArticleModel>(devicesOf(stock, product));
    co_return deviceIn(detail, device.id).value_or(device);
}

Task<AppareilModel> updateDevice(Providers providers, qint64 stock, ProduitModel product, AppareilModel shown,
                                 DeviceEntry entry) {
    const Json known = factsOf(entryOf(shown, product.id));
    Json typed = factsOf(entry);
    // A blank field means "as it was", not "clear it": with "noir" shown and nothing typed, the
    // colour stays "noir". Both sides come from factsOf, so each key is found in known.
    for (const auto& [key, fact] : typed.items())
        if (fact.is_null() || fact == "") fact = known[key];
    const QString path = pathOf(stock, shown.id) + "/modifier";
    // A set, so that an unchanged model is asked for once and a changed one leads to two lookups.
    const std::set<qint64> products{entry.produitId, product.id};
    const Json facts =
        co_await editOnce(providers, {.write = {"POST", path},
                                      .typed = typed,
                                      .shown = known,
                                      .now = [=] { return factsNow(providers, stock, shown.id, products); },
                                      .send =
                                          [=](const Json&, Json changes) {
                                              // Sends just the changes, not the full facts that
                                              // come as the first argument.
                                              return sendUnread(providers, {"POST", path, changes});
                                          }});
    // Both models are named, because a device that moves from one to the other alters the stock of
    // each.
    noteChanged(providers, {product, {.id = entry.produitId}});
    // Starts from the whole device as shown and lays the resulting facts over it, so that what the
    // form doesn't hold, such as the status, is kept.
    Json changed = writeRecord(shown);
    changed.update(facts);
    co_return readRecord<AppareilModel>(changed);
}

Task<AppareilModel> updateDeviceNumber(Providers providers, qint64 stock, qint64 product, AppareilModel device,
                                       QString number) {
    const std::set<qint64> products{product};
    // Just the number is typed, while shown and now carry all the facts of the device. No send is
    // given here, as the change needs no special form.
    co_await editOnce(providers, {.write = {"POST", pathOf(stock, device.id) + "/numero"},
                                  .typed = {{"numero_imei", number}},
                                  .shown = factsOf(entryOf(device, product)),
                                  .now = [=] { return factsNow(providers, stock, device.id, products); }});
    noteChanged(providers, {});  // as many as before
    device.numeroImei = number;
    co_return device;
}

namespace {

constexpr auto lost = "perdu";

// None of a device that is no longer listed: it was deleted, unless a colleague has sold it.
Task<std::optional<QString>> statusNow(Providers providers, qint64 stock, qint64 product, AppareilModel device) {
    // The list is asked first, as a device found there has its status at hand. Only for an absent
    // one with an IMEI is it checked whether it was sold here; a sale throws, so that it can't
    // pass for a deletion. Without an IMEI, absence alone counts.
    const auto detail = co_await ApiClient{providers}.getFresh<DetailArticleModel>(devicesOf(stock, product));
    if (const auto now = deviceIn(detail, device.id)) co_return now->statut;
    if (device.hasImei() && (co_await checkImei(providers, *device.numeroImei)).wasSoldHere())
        throw changedMeanwhile(providers, "Cet appareil vient d’être vendu.");
    co_return std::nullopt;
}

// True when the device is gone, false while it is listed. A device sold meanwhile gives neither,
// as the exception from statusNow passes through.
Task<bool> isOutOfStock(Providers providers, qint64 stock, qint64 product, AppareilModel device) {
    co_return !co_await statusNow(providers, stock, product, device);
}

// Turns the state into facts that can be compared with the typed ones. For a device that is gone,
// "perdu" counts as reached and is reported as its status; any other wanted status throws, since
// nothing is left to set it on.
Task<Json> statusFor(QString wanted, Task<std::optional<QString>> request) {
    const std::optional<QString> now = co_await request;
    if (!now && wanted != lost) throw ApiException{goneFromStock, gone};
    co_return Json{{"statut", now.value_or(lost)}};
}

}  // namespace

Task<void> setDeviceStatus(Providers providers, qint64 stock, qint64 product, AppareilModel device, QString status) {
    co_await editOnce(providers,
                      {.write = {"POST", pathOf(stock, device.id) + "/statut"},
                       .typed = {{"statut", status}},
                       .shown = {{"statut", device.statut}},
                       .now = [=] { return statusFor(status, statusNow(providers, stock, product, device)); }});
    noteChanged(providers, {{.id = product}});
}

Task<void> deleteDevice(Providers providers, qint64 stock, qint64 product, AppareilModel device) {
    // A device that is already gone needs no DELETE, so repeating a finished deletion succeeds.
    // The same question goes to changeOnce as its test. The goods are noted in both cases.
    if (!co_await isOutOfStock(providers, stock, product, device))
        co_await changeOnce(providers, {"DELETE", pathOf(stock, device.id)},
                            [=] { return isOutOfStock(providers, stock, product, device); });
    noteChanged(providers, {{.id = product}});
}

namespace {

// The device as the service has told it last.
using DeviceTold = std::shared_ptr<AppareilModel>;

// A device without a photo has empty text here, the same value that updateDeviceCondition uses for
// a removed one, so the two compare as equal.
Json conditionOf(const AppareilModel& device) {
    return {{"etat", device.etat.value_or(QString{})},
            {"batterie", device.batterie},
            {"defauts", device.defauts},
            {"photo", device.photo.value_or(QString{})}};
}

// Refreshes the shared device on the way, so that the caller ends up with the latest one. If it is
// no longer listed, deviceNow gives back the one held before.
Task<Json> conditionNow(Providers providers, qint64 stock, qint64 product, DeviceTold told) {
    *told = co_await deviceNow(providers, stock, product, *told);
    co_return conditionOf(*told);
}

Task<void> postCondition(Providers providers, QString path, Json facts, Json changes, std::optional<FormPart> photo,
                         DeviceTold told) {
    const QStringList defects = textsOf(facts["defauts"]);
    // Condition and battery go along each time, changed or not, since they are taken from the full
    // facts.
    std::vector<FormPart> form{{"etat", jsonText(facts["etat"])}, {"batterie", jsonText(facts["batterie"])}};
    // Each defect is a field of its own with its index in the key: two defects become defauts[0]
    // and defauts[1].
    for (int i = 0; i < defects.size(); ++i) form.push_back({QString{"defauts[%1]"}.arg(i), defects[i]});
    // A form has no way to write an empty list. Without this blank field it wouldn't mention
    // defects at all.
    if (defects.isEmpty()) form.push_back({"defauts", {}});
    // There are three cases: a new photo is sent under the key the service expects, a removed one
    // is told by retirer_photo, and an untouched one is left out of the form.
    if (photo) {
        photo->key = "photo";
        form.push_back(*photo);
    } else if (jsonAt(changes, "photo") == "") {
        form.push_back({"retirer_photo", "1"});
    }
    *told = dataIn<AppareilModel>(co_await ApiClient{providers}.postMultipart(path, std::move(form)));
}

}  // namespace

Task<AppareilModel> updateDeviceCondition(Providers providers, qint64 stock, qint64 product, AppareilModel shown,
                                          DeviceCondition condition, DevicePhotoChange photo) {
    const QString path = pathOf(stock, shown.id) + "/etat";
    const Json known = conditionOf(shown);
    // The photo is newImage if one was added, empty if it was removed and otherwise the one shown,
    // which leaves it unchanged. An added photo wins over isRemoved.
    const Json typed = {{"etat", condition.etat},
                        {"batterie", condition.batterie},
                        {"defauts", condition.defauts},
                        {"photo", photo.added       ? newImage
                                  : photo.isRemoved ? Json("")
                                                    : known["photo"]}};
    // Begins as the device shown and is overwritten by conditionNow and postCondition. The lambdas
    // capture by value, so without a shared pointer each would fill its own copy and the result
    // below would miss the service's answer.
    const auto told = std::make_shared<AppareilModel>(shown);
    const auto send = [=](Json facts, Json changes) {
        return postCondition(providers, path, facts, changes, photo.added, told);
    };
    co_await editOnce(providers, {.write = {"POST", path},
                                  .typed = typed,
                                  .shown = known,
                                  .now = [=] { return conditionNow(providers, stock, product, told); },
                                  .send = send});
    noteChanged(providers, {});
    co_return *told;
}

// --- References

ArticleEntry entryOf(const ArticleStockModel& article) {
    // An article without a product gets an empty name. The values go by position, so their order
    // has to follow the fields of ArticleEntry.
    return {article.produit ? article.produit->nom : QString{}, article.quantite, article.coutMoyen, article.prixVente,
            article.photos};
}

namespace {

Json factsOf(const ArticleEntry& entry) {
    return {{"nom", entry.nom},
            {"quantite", entry.quantite},
            {"prix_achat", entry.prixAchat},
            {"prix_vente", entry.prixVente},
            {"photos", entry.photos}};
}

// It is found by its name, which may be another by now.
Task<ArticleStockModel> articleNow(Providers providers, ArticleStockModel shown) {
    // Searches by the name shown first, which takes no extra request for the detail. If "Coque A"
    // has become "Coque B" meanwhile, that finds nothing; the detail, fetched by id, then gives
    // the new name for a second search. The article must come with its product, as it is
    // dereferenced here.
    if (const auto now = co_await articleInDepot(providers, shown.stockId, *shown.produit)) co_return *now;
    const QString path = devicesOf(shown.stockId, shown.produitId);
    const auto detail = co_await ApiClient{providers}.getFresh<DetailArticleModel>(path);
    if (const auto now = co_await articleInDepot(providers, shown.stockId, detail.produit)) co_return *now;
    throw ApiException{"Cette référence n’est plus dans ce stock.", gone};
}

Task<Json> factsNow(Providers providers, ArticleStockModel shown) {
    co_return factsOf(entryOf(co_await articleNow(providers, shown)));
}

// The path for thresholds names the depot alone, so the product has to be part of the facts.
Json thresholdOf(const ArticleStockModel& article, qint64 quantity) {
    return {{"produit_id", article.produitId}, {"quantite_minimale", quantity}};
}

Task<Json> thresholdNow(Providers providers, ArticleStockModel shown) {
    co_return thresholdOf(shown, (co_await articleNow(providers, shown)).quantiteMinimale);
}

// The service wants all photos each time.
Task<void> postArticle(Providers providers, QString path, Json facts, Json changes) {
    // changes holds what differs, which may leave out the photos, so the full list is put in from
    // the facts.
    changes["photos"] = facts["photos"];
    return sendUnread(providers, {"POST", path, withoutNulls(changes)});
}

}  // namespace

Task<void> updateStockArticle(Providers providers, ArticleStockModel shown, ArticleEntry entry) {
    const QString path = pathOf(shown.stockId) + QString{"/articles/%1/modifier"}.arg(shown.produitId);
    // The lambda for now holds its own copy of the article as shown, so the renaming below doesn't
    // affect its lookup.
    const Json facts = co_await editOnce(
        providers, {.write = {"POST", path},
                    .typed = factsOf(entry),
                    .shown = factsOf(entryOf(shown)),
                    .now = [=] { return factsNow(providers, shown); },
                    .send = [=](Json facts, Json changes) { return postArticle(providers, path, facts, changes); }});
    // The depot's list is searched by name, so the product has to be passed on with the name it
    // has after the edit, not the one shown.
    shown.produit->nom = jsonText(facts["nom"]);
    noteChanged(providers, {*shown.produit});
}

Task<void> setStockThreshold(Providers providers, ArticleStockModel article, qint64 quantity) {
    co_await editOnce(providers, {.write = {"POST", pathOf(article.stockId) + "/seuil"},
                                  .typed = thresholdOf(article, quantity),
                                  .shown = thresholdOf(article, article.quantiteMinimale),
                                  .now = [=] { return thresholdNow(providers, article); }});
    // The product is dereferenced without a check, so the article must come with one.
    noteChanged(providers, {*article.produit});
}

// --- To another shop

namespace {

// Recognises this transfer in the depot's journal. The stock has to fall, which tells goods sent
// from goods received: for a quantity of 3, a movement from 10 to 7 matches and one from 4 to 7
// doesn't. A movement that names no product isn't ruled out for that.
Likeness likeness(const StockTransfer& sent, const MouvementStockModel& found) {
    const bool isSame = found.type == u"transfert" && found.quantite == sent.quantite &&
                        found.quantiteApres < found.quantiteAvant &&
                        (!found.produit || found.produit->id == sent.produitId);
    return isSame ? Likeness::Equal : Likeness::None;
}

QString described(const MouvementStockModel& movement) {
    return formatCount(movement.quantite) + " envoyé(s)" + clockSuffix(movement.dateMouvement);
}

}  // namespace

Task<StockTransfer> transferStock(Providers providers, StockTransfer transfer) {
    const Json body = {{"stock_destination_id", transfer.destination.stockId},
                       {"produit_id", transfer.produitId},
                       {"quantite", transfer.quantite}};
    // The movement isn't expected in the answer to the request; it is looked for in the journal of
    // the sending depot, where likeness tells which entry is meant.
    const MouvementStockModel gone = co_await recordOnce<MouvementStockModel>(
        providers, {.path = pathOf(transfer.stockId) + "/transferer",
                    .body = body,
                    .likeness = [=](const MouvementStockModel& found) { return likeness(transfer, found); },
                    .text = described,
                    .begun = transfer.begun,
                    .isInAnswer = false,
                    .listedAt = pathOf(transfer.stockId) + "/mouvements"});
    noteChanged(providers, {{.id = transfer.produitId}});
    // An id means that a recorded movement was found, so its quantity is the one to report.
    // likeness doesn't compare destinations, so the shop picked in the form isn't confirmed by it
    // and is blanked. Without an id the transfer goes back as it was given.
    if (gone.id) {
        transfer.quantite = gone.quantite;
        transfer.destination = {.boutique = {}};
    }
    co_return transfer;
}
