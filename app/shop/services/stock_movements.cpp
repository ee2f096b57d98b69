/*
 * Turns a movement of goods into one write under its depot's path, together with what is needed to
 * find that write again in the depot's list of movements when its answer was lost. The intake of a
 * traded phone takes the same way, while giving one back searches the depots and deletes the
 * device. A recorded movement is then noted by its product, so that the stock in hand reads it
 * again.
 */
#include "app/shop/services/stock_movements.h"

#include "app/kit/text_format.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_edits.h"

namespace {

QString pathOf(qint64 stock) { return QString{"/stocks/%1"}.arg(stock); }

QString described(const MouvementStockModel& movement) {
    const QString product = movement.produit ? formatProductLabel(*movement.produit) : "Modèle inconnu";
    return product + " · " + formatCount(movement.quantite) + clockSuffix(movement.dateMouvement);
}

// A count is matched by what it left, not by what it moved: one of 12 pieces fits an "ajustement"
// whose quantiteApres is 12, whatever its quantite. Another product, type or quantity rules a
// movement out, but a movement listed without its product stays possible.
Likeness likeness(const NewMovement& sent, const MouvementStockModel& found) {
    const bool isCount = sent.kind == SensMouvement::ajuster;
    const QString type = isCount ? "ajustement" : sent.kind == SensMouvement::entrer ? "entree" : "sortie";
    const qint64 quantity = isCount ? found.quantiteApres : found.quantite;
    const bool isOther = found.produit && found.produit->id != sent.movement.produitId;
    if (isOther || found.type != type || quantity != sent.movement.quantite) return Likeness::None;
    const auto& price = sent.movement.prixUnitaire;
    // A missing reason equals an empty one. Price and third party are compared only if they were
    // sent.
    const bool isSame = found.motif.value_or("") == sent.movement.motif.value_or("") &&
                        (!price || found.prixUnitaire == price) &&
                        (!sent.movement.tiersNom || found.tiersNom == sent.movement.tiersNom);
    if (!isSame) return Likeness::Similar;
    return sent.movement.imeis.empty() ? Likeness::Equal : Likeness::Unmistakable;  // a device comes in once
}

}  // namespace

RecordWrite<MouvementStockModel> writeOf(const NewMovement& movement) {
    const QString path = pathOf(movement.stockId);
    // The function keeps its own copy of the movement, as it may be called after the caller's has
    // gone.
    return {.path = path + '/' + nameOf(movement.kind),
            .body = bodyOf(movement.movement),
            .likeness = [=](const MouvementStockModel& found) { return likeness(movement, found); },
            .text = described,
            .begun = movement.begun,
            .isInAnswer = false,
            .listedAt = path + "/mouvements",
            .query = {{"produit_id", movement.movement.produitId}},
            .key = path + "/mouvements"};
}

Task<void> recordStockMovement(Providers providers, NewMovement movement) {
    // Nothing is noted if this fails. The order matters too: noteChanged files the product under
    // the revision it finds at that moment.
    co_await recordOnce(providers, writeOf(movement));
    noteChanged(providers, {{.id = movement.movement.produitId}});
}

Task<void> stockInTradedPhone(Providers providers, TradeInPhone phone, qint64 price, std::optional<DateTime> begun) {
    const std::optional<StockModel> stock = co_await providers.load(selectedStockProvider);
    if (!stock) throw ApiException{"Aucun stock."};
    StockMovement entry{.produitId = phone.product.id,
                        .quantite = 1,
                        .prixUnitaire = price,
                        .motif = "Reçu en échange",
                        .condition = {.etat = phone.condition, .defauts = phone.defects}};
    // Without a number the phone comes in as a plain unit, and a movement found later can be Equal
    // at best, not Unmistakable.
    if (const QString number = phone.imei.value_or(QString{}); !number.isEmpty())
        entry.imeis = {{.numero = number, .prixAchat = price, .etat = phone.condition}};
    co_await recordStockMovement(providers, {.stockId = stock->id, .movement = entry, .begun = begun});
}

Task<void> returnTradedPhone(Providers providers, qint64 product, QString number) {
    // Looks through each depot, not just the selected one, and ends at the first device with this
    // number.
    for (const StockModel& depot : co_await providers.load(stocksProvider)) {
        const auto detail = co_await ApiClient{providers}.getFresh<DetailArticleModel>(
            QString{"/stocks/%1/articles/%2/appareils"}.arg(depot.id).arg(product));
        for (const LotModel& lot : detail.lots)
            for (const AppareilModel& device : lot.appareils)
                if (device.numeroImei == number) co_return co_await deleteDevice(providers, depot.id, product, device);
    }
    throw ApiException{"Ce téléphone n’a pas été trouvé dans vos stocks."};
}

Task<QString> uploadStockPhoto(Providers providers, qint64 stock, FormPart photo) {
    photo.key = "photo";
    std::vector<FormPart> form{std::move(photo)};
    const Json answer =
        co_await ApiClient{providers}.outsideShopData().postMultipart(pathOf(stock) + "/photos", std::move(form));
    // An answer without a path gives an empty string.
    co_return readValue<QString>(jsonAt(answer, "data"), "photo").value_or(QString{});
}
