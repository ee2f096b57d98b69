#include "app/shop/services/stock_edits.h"

#include "app/core/lost_writes.h"
#include "app/kit/text_format.h"
#include "app/shop/services/stock.h"

namespace {

ApiClient client(const Providers& providers) { return providers.read(apiClientProvider); }

QString pathOf(qint64 stock) { return QString{"/stocks/%1"}.arg(stock); }
QString pathOf(qint64 stock, qint64 device) { return pathOf(stock) + QString{"/appareils/%1"}.arg(device); }

template <class T>
void put(Json& body, const char* key, const std::optional<T>& value) {
    if (value) body[key] = *value;
}

AppareilModel deviceIn(const Json& answer) { return readRecord<AppareilModel>(jsonAt(answer, "data")); }

Task<AppareilModel> changeDevice(Providers providers, QString path, Json body) {
    co_return deviceIn(co_await client(providers).post(path, std::move(body)));
}

}  // namespace

// --- Devices

Task<AppareilModel> updateDevice(Providers providers, qint64 stock, qint64 device, DeviceChanges changes) {
    Json body = Json::object();
    put(body, "prix_achat", changes.prixAchat);
    put(body, "prix_vente", changes.prixVente);
    put(body, "couleur", changes.couleur);
    put(body, "numero_imei", changes.numeroImei);
    put(body, "produit_id", changes.produitId);
    return changeDevice(providers, pathOf(stock, device) + "/modifier", body);
}

Task<AppareilModel> updateDeviceNumber(Providers providers, qint64 stock, qint64 device, QString number) {
    return changeDevice(providers, pathOf(stock, device) + "/numero", {{"numero_imei", number}});
}

Task<AppareilModel> setDeviceStatus(Providers providers, qint64 stock, qint64 device, QString status) {
    return changeDevice(providers, pathOf(stock, device) + "/statut", {{"statut", status}});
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
    co_return deviceIn(co_await client(providers).postMultipart(pathOf(stock, device) + "/etat", std::move(form)));
}

Task<void> deleteDevice(Providers providers, qint64 stock, qint64 device) {
    constexpr int notFound = 404;
    try {
        co_await client(providers).deleteJson(pathOf(stock, device));
    } catch (const ApiException& failure) {
        if (failure.statusCode != notFound) throw;
        noteShopDataChange(providers);
    }
}

// --- References

Task<ArticleStockModel> updateStockArticle(Providers providers, qint64 stock, qint64 product, ArticleChanges changes) {
    Json body = Json::object();
    put(body, "nom", changes.nom);
    put(body, "quantite", changes.quantite);
    put(body, "prix_achat", changes.prixAchat);
    put(body, "prix_vente", changes.prixVente);
    body["photos"] = changes.photos;
    const QString path = pathOf(stock) + QString{"/articles/%1/modifier"}.arg(product);
    co_return readRecord<ArticleStockModel>(jsonAt(co_await client(providers).post(path, std::move(body)), "data"));
}

Task<void> setStockThreshold(Providers providers, ArticleStockModel article, qint64 quantity) {
    co_await client(providers).post(pathOf(article.stockId) + "/seuil",
                                    {{"produit_id", article.produitId}, {"quantite_minimale", quantity}});
}

// --- To another shop

namespace {

Task<MouvementStockModel> postTransfer(Providers providers, StockTransfer transfer) {
    co_await client(providers).post(pathOf(transfer.stockId) + "/transferer",
                                    {{"stock_destination_id", transfer.destination.stockId},
                                     {"produit_id", transfer.produitId},
                                     {"quantite", transfer.quantite}});
    co_return MouvementStockModel{};
}

Likeness likeness(const StockTransfer& sent, const MouvementStockModel& found) {
    const bool isSame =
        found.type == u"transfert" && found.quantite == sent.quantite && found.quantiteApres < found.quantiteAvant;
    return isSame ? Likeness::Full : Likeness::None;
}

QString described(const MouvementStockModel& movement) {
    return formatCount(movement.quantite) + " envoyé(s) · " + formatRelativeTime(movement.dateMouvement);
}

}  // namespace

Task<void> transferStock(Providers providers, StockTransfer transfer) {
    co_await recordOnce<MouvementStockModel>(
        providers, {.place = pathOf(transfer.stockId) + "/transferer",
                    .send = [=] { return postTransfer(providers, transfer); },
                    .latest = [=] { return latestMovements(providers, transfer.stockId, transfer.produitId); },
                    .likeness = [=](const MouvementStockModel& found) { return likeness(transfer, found); },
                    .text = described,
                    .begun = transfer.begun});
}
