#include "app/shop/services/stock_edits.h"

#include "app/core/write_once.h"
#include "app/kit/text_format.h"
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

std::optional<AppareilModel> deviceIn(const DetailArticleModel& detail, qint64 id) {
    for (const LotModel& lot : detail.lots)
        for (const AppareilModel& device : lot.appareils)
            if (device.id == id) return device;
    return std::nullopt;
}

// Whether the device is so now. There is none once it has left the stock.
using DeviceNow = std::optional<AppareilModel>;
Condition whenDevice(const Providers& providers, qint64 stock, qint64 product, qint64 id,
                     std::function<bool(const DeviceNow& now)> isSo) {
    return nowAt<DetailArticleModel>(providers, devicesOf(stock, product),
                                     [=](const DetailArticleModel& detail) { return isSo(deviceIn(detail, id)); });
}

AppareilModel with(AppareilModel device, const DeviceChanges& changes) {
    if (changes.prixAchat) device.prixAchat = changes.prixAchat;
    if (changes.prixVente) device.prixVente = changes.prixVente;
    if (changes.couleur) device.couleur = changes.couleur;
    if (changes.numeroImei) device.numeroImei = changes.numeroImei;
    return device;
}

}  // namespace

// Loads the device as it is now. Gives the known one when it is no longer listed.
Task<AppareilModel> deviceNow(Providers providers, qint64 stock, qint64 product, AppareilModel device) {
    const auto detail = co_await ApiClient{providers}.getFresh<DetailArticleModel>(devicesOf(stock, product));
    co_return deviceIn(detail, device.id).value_or(device);
}

Task<AppareilModel> updateDevice(Providers providers, qint64 stock, ProduitModel product, AppareilModel device,
                                 DeviceChanges changes) {
    const Json body = {{"prix_achat", changes.prixAchat},
                       {"prix_vente", changes.prixVente},
                       {"couleur", changes.couleur},
                       {"numero_imei", changes.numeroImei},
                       {"produit_id", changes.produitId}};
    const auto isChanged = [changes](const DeviceNow& now) { return now && *now == with(*now, changes); };
    co_await changeOnce(providers, {"POST", pathOf(stock, device.id) + "/modifier", withoutNulls(body)},
                        whenDevice(providers, stock, changes.produitId.value_or(product.id), device.id, isChanged));
    if (!changes.produitId) noteChanged(providers, {product});
    co_return with(device, changes);
}

Task<AppareilModel> updateDeviceNumber(Providers providers, qint64 stock, qint64 product, AppareilModel device,
                                       QString number) {
    const auto hasNumber = [number](const DeviceNow& now) { return now && now->numeroImei == number; };
    co_await changeOnce(providers, {"POST", pathOf(stock, device.id) + "/numero", {{"numero_imei", number}}},
                        whenDevice(providers, stock, product, device.id, hasNumber));
    noteChanged(providers);
    device.numeroImei = number;
    co_return device;
}

Task<void> setDeviceStatus(Providers providers, qint64 stock, qint64 product, AppareilModel device, QString status) {
    const auto hasStatus = [status](const DeviceNow& now) { return now ? now->statut == status : status == u"perdu"; };
    co_await changeOnce(providers, {"POST", pathOf(stock, device.id) + "/statut", {{"statut", status}}},
                        whenDevice(providers, stock, product, device.id, hasStatus));
    noteChanged(providers);
}

Task<void> deleteDevice(Providers providers, qint64 stock, qint64 product, AppareilModel device) {
    const auto isGone = [](const DeviceNow& now) { return !now; };
    co_await deleteOnce(providers, pathOf(stock, device.id), whenDevice(providers, stock, product, device.id, isGone));
    noteChanged(providers);
}

Task<AppareilModel> updateDeviceCondition(Providers providers, qint64 stock, qint64 device, DeviceCondition condition,
                                          DevicePhotoChange photo) {
    const QString battery = condition.batterie ? QString::number(*condition.batterie) : QString{};
    std::vector<FormPart> form{{"etat", condition.etat}, {"batterie", battery}};
    for (int i = 0; i < condition.defauts.size(); ++i)
        form.push_back({QString{"defauts[%1]"}.arg(i), condition.defauts[i]});
    if (condition.defauts.isEmpty()) form.push_back({"defauts", {}});
    if (photo.added) {
        photo.added->key = "photo";
        form.push_back(*photo.added);
    } else if (photo.isRemoved) {
        form.push_back({"retirer_photo", "1"});
    }
    const QString path = pathOf(stock, device) + "/etat";
    co_return dataIn<AppareilModel>(co_await ApiClient{providers}.postMultipart(path, std::move(form)));
}

// --- References

Task<ArticleStockModel> updateStockArticle(Providers providers, qint64 stock, qint64 product, ArticleChanges changes) {
    const Json body = {{"nom", changes.nom},
                       {"quantite", changes.quantite},
                       {"prix_achat", changes.prixAchat},
                       {"prix_vente", changes.prixVente},
                       {"photos", changes.photos}};
    const QString path = pathOf(stock) + QString{"/articles/%1/modifier"}.arg(product);
    const auto changed = co_await ApiClient{providers}.post<ArticleStockModel>(path, withoutNulls(body));
    if (changed.produit) noteChanged(providers, {*changed.produit});
    co_return changed;
}

Task<void> setStockThreshold(Providers providers, ArticleStockModel article, qint64 quantity) {
    co_await ApiClient{providers}.post(pathOf(article.stockId) + "/seuil",
                                       {{"produit_id", article.produitId}, {"quantite_minimale", quantity}});
}

// --- To another shop

namespace {

Likeness likeness(const StockTransfer& sent, const MouvementStockModel& found) {
    const bool isSame = found.type == u"transfert" && found.quantite == sent.quantite &&
                        found.quantiteApres < found.quantiteAvant &&
                        (!found.produit || found.produit->id == sent.produitId);
    return isSame ? Likeness::Twin : Likeness::None;
}

QString described(const MouvementStockModel& movement) {
    return formatCount(movement.quantite) + " envoyé(s)" + clockSuffix(movement.dateMouvement);
}

}  // namespace

Task<void> transferStock(Providers providers, StockTransfer transfer) {
    const Json body = {{"stock_destination_id", transfer.destination.stockId},
                       {"produit_id", transfer.produitId},
                       {"quantite", transfer.quantite}};
    co_await recordOnce<MouvementStockModel>(
        providers, {.path = pathOf(transfer.stockId) + "/transferer",
                    .body = body,
                    .likeness = [=](const MouvementStockModel& found) { return likeness(transfer, found); },
                    .text = described,
                    .begun = transfer.begun,
                    .isInAnswer = false,
                    .listedAt = pathOf(transfer.stockId) + "/mouvements"});
    noteChanged(providers);
}
