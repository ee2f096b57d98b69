#include "app/shop/services/stock_movements.h"

#include "app/kit/text_format.h"
#include "app/records/page.h"
#include "app/shop/services/stock.h"

namespace {

ApiClient client(const Providers& providers) { return providers.read(apiClientProvider); }

QString pathOf(qint64 stock) { return QString{"/stocks/%1"}.arg(stock); }

Task<MouvementStockModel> postMovement(Providers providers, NewMovement movement) {
    co_await client(providers).post(pathOf(movement.stockId) + '/' + nameOf(movement.kind), bodyOf(movement.movement));
    co_return MouvementStockModel{};
}

Task<std::vector<MouvementStockModel>> latestMovements(Providers providers, NewMovement movement) {
    const Json query = {{"page", 1}, {"produit_id", movement.movement.produitId}};
    const Json answer = co_await client(providers).getFresh(pathOf(movement.stockId) + "/mouvements", query);
    co_return parsePaginatedPage<MouvementStockModel>(pageEnvelope(answer)).elements;
}

QString described(const MouvementStockModel& movement) {
    const QString product = movement.produit ? formatProductLabel(*movement.produit) : "Modèle inconnu";
    return product + " · " + formatCount(movement.quantite);
}

}  // namespace

Likeness likenessOf(const NewMovement& sent, const MouvementStockModel& found) {
    const bool isCount = sent.kind == SensMouvement::ajuster;
    const QString type = isCount ? "ajustement" : sent.kind == SensMouvement::entrer ? "entree" : "sortie";
    const qint64 quantity = isCount ? found.quantiteApres : found.quantite;
    if (found.type != type || quantity != sent.movement.quantite) return Likeness::None;
    const auto& price = sent.movement.prixUnitaire;
    const bool isSame = found.motif.value_or("") == sent.movement.motif.value_or("") &&
                        (!price || found.prixUnitaire == price) &&
                        (!sent.movement.tiersNom || found.tiersNom == sent.movement.tiersNom);
    return isSame ? Likeness::Full : Likeness::Some;
}

Task<void> recordStockMovement(Providers providers, NewMovement movement) {
    co_await recordOnce<MouvementStockModel>(
        providers, {.place = pathOf(movement.stockId) + "/mouvements",
                    .send = [=] { return postMovement(providers, movement); },
                    .latest = [=] { return latestMovements(providers, movement); },
                    .likeness = [=](const MouvementStockModel& found) { return likenessOf(movement, found); },
                    .text = described,
                    .begun = movement.begun});
}

Task<void> stockInTradedPhone(Providers providers, TradeInPhone phone, qint64 price, std::optional<DateTime> begun) {
    const std::optional<StockModel> stock = co_await providers.load(selectedStockProvider);
    if (!stock) throw ApiException{"Aucun stock."};
    StockMovement entry{
        .produitId = phone.product.id, .quantite = 1, .prixUnitaire = price, .motif = "Reçu en échange"};
    if (const QString number = phone.imei.value_or(QString{}); !number.isEmpty())
        entry.imeis = {{.numero = number, .prixAchat = price, .etat = phone.condition}};
    co_await recordStockMovement(providers, {.stockId = stock->id, .movement = entry, .begun = begun});
}

Task<QString> uploadStockPhoto(Providers providers, qint64 stock, FormPart photo) {
    photo.key = "photo";
    std::vector<FormPart> form{std::move(photo)};
    const Json answer = co_await client(providers).postMultipart(pathOf(stock) + "/photos", std::move(form));
    co_return readValue<QString>(jsonAt(answer, "data"), "photo").value_or(QString{});
}
