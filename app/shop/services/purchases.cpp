#include "app/shop/services/purchases.h"

#include <set>

#include "app/core/write_once.h"
#include "app/kit/text_format.h"
#include "app/shop/services/debt_reminders.h"
#include "app/shop/services/stock.h"

namespace {

constexpr int conflict = 409;
constexpr auto purchasesPath = "/achats";

QString pathOf(qint64 id) { return QString{"%1/%2"}.arg(purchasesPath).arg(id); }

Task<PageModel<AchatModel>> fetchPurchasesPage(Providers providers, QString state, qint64 page) {
    return ApiClient{providers}.get<PageModel<AchatModel>>(purchasesPath, {{"page", page}, {"statut", state}});
}

}  // namespace

const PagedList<PageModel<AchatModel>, QString> purchasesListProvider = pagedList<fetchPurchasesPage>();

const Loader<AchatModel, qint64> purchaseProvider{
    [](Ref ref, qint64 id) { return watchShopData(ref).get<AchatModel>(pathOf(id)); }};

QStringList searchedTextsOf(const AchatModel& purchase) { return {purchase.numero, purchase.fournisseur.value_or("")}; }

const Provider<QString> purchaseStateProvider{nothingChosen<QString>};
const Provider<QString> purchaseSearchProvider{nothingChosen<QString>};

qint64 amountOwedOn(const AchatModel& purchase) { return purchase.isValidated() ? purchase.resteAPayer : 0; }

PurchaseTotals totalsOf(const std::vector<AchatModel>& purchases) {
    PurchaseTotals totals;
    for (const AchatModel& purchase : purchases) {
        if (!purchase.isValidated() && !purchase.isPending()) continue;
        ++totals.count;
        totals.bought += purchase.total;
        totals.toValidate += purchase.isPending();
        totals.owed += amountOwedOn(purchase);
    }
    return totals;
}

// --- Noting one

double NewPurchase::total() const {
    double sum = 0;
    for (const Line& line : lines) sum += line.total();
    return sum;
}

namespace {

Likeness likeness(const NewPurchase& typed, const AchatModel& found) {
    using Goods = std::multiset<std::tuple<qint64, qint64, qint64>>;  // a multiset compares the goods in any order
    Goods typedGoods, foundGoods;
    for (const NewPurchase::Line& line : typed.lines) typedGoods.insert({line.product.id, line.quantity, line.price});
    for (const LigneAchat& line : found.articles)
        foundGoods.insert({line.produit ? line.produit->id : 0, line.quantite, line.prixUnitaire});
    const bool isCancelled = !found.isPending() && !found.isValidated();
    if (isCancelled || typedGoods != foundGoods) return Likeness::None;
    // The service may write the supplier's name in its own way.
    const bool isSameSupplier =
        searchForm(found.fournisseur.value_or(QString{})) == searchForm(typed.supplier.trimmed());
    return isSameSupplier ? Likeness::Twin : Likeness::Some;
}

QString described(const AchatModel& purchase) {
    return purchase.numero + " · " + purchase.fournisseur.value_or("—") + " · " + formatMoney(purchase.total) +
           clockSuffix(purchase.purchaseDate());
}

Json bodyOf(const NewPurchase& purchase) {
    Json body = Json::object(), lines = Json::array();
    for (const NewPurchase::Line& line : purchase.lines)
        lines.push_back({{"produit_id", line.product.id}, {"quantite", line.quantity}, {"prix_unitaire", line.price}});
    if (const QString supplier = purchase.supplier.trimmed(); !supplier.isEmpty()) body["fournisseur"] = supplier;
    body["lignes"] = lines;
    return body;
}

}  // namespace

Task<AchatModel> createPurchase(Providers providers, NewPurchase purchase) {
    const AchatModel created = co_await recordOnce<AchatModel>(
        providers, {.path = purchasesPath,
                    .body = bodyOf(purchase),
                    .likeness = [=](const AchatModel& found) { return likeness(purchase, found); },
                    .text = described,
                    .begun = purchase.begun});
    noteChanged(providers);
    // The user mostly validates the purchase next. It is shown at once, so that the list doesn't move under the pointer
    // then.
    if (const QString state = providers.read(purchaseStateProvider); state.isEmpty() || state == created.statut)
        showAdded(providers, purchasesListProvider, state, created);
    co_return created;
}

// --- What becomes of it

namespace {

struct Change {
    AchatModel purchase;
    Json sent;  // the body of the attempt that arrived
};

Task<Change> sendChange(Providers providers, QString path, Json body) {
    co_return Change{co_await ApiClient{providers}.post<AchatModel>(path, body), body};
}

Task<std::optional<Change>> seenChanged(Providers providers, qint64 id, QString state, Json body) {
    const auto now = co_await ApiClient{providers}.getFresh<AchatModel>(pathOf(id));
    co_return now.statut == state ? std::optional{Change{now, body}} : std::nullopt;
}

Task<Change> bringTo(Providers providers, qint64 id, QString state, QString verb, Json body) {
    const QString path = pathOf(id) + verb;
    const Change change =
        co_await changeOnce<Change>(providers, {.key = path,
                                                .send = [=] { return sendChange(providers, path, body); },
                                                .changed = [=] { return seenChanged(providers, id, state, body); }});
    noteChanged(providers);
    showChange(providers, purchaseProvider, id, [&change](AchatModel& known) { known = change.purchase; });
    showChanged(providers, purchasesListProvider, providers.read(purchaseStateProvider), change.purchase);
    co_return change;
}

}  // namespace

Task<AchatModel> validatePurchase(Providers providers, qint64 id, ReceivedGoods received) {
    Json body = {{"mode_paiement", codeOf(received.method)}};
    if (received.paid) body["montant_paye"] = *received.paid;
    for (const auto& [line, numbers] : received.numbers)
        if (!numbers.isEmpty()) body["imeis"][std::to_string(line)] = numbers;
    const auto [validated, sent] = co_await bringTo(providers, id, "valide", "/valider", body);
    // An earlier attempt or another device may have validated the purchase with other values.
    if (sent != body || validated.montantPaye != received.paid.value_or(0))
        throw ApiException{"Cet achat était déjà validé, avec " + formatMoney(validated.montantPaye) +
                               " payés. Le reste se règle dans les dettes, un numéro se corrige dans le stock.",
                           conflict};
    co_return validated;
}

Task<AchatModel> cancelPurchase(Providers providers, AchatModel shown) {
    const auto now = co_await ApiClient{providers}.getFresh<AchatModel>(pathOf(shown.id));
    if (shown.isPending() && now.isValidated()) {  // the user doesn't know that goods would leave the stock
        noteShopDataChange(providers);
        throw ApiException{"Cet achat vient d’être validé : sa marchandise est en stock.", conflict};
    }
    const Change cancelled = co_await bringTo(providers, shown.id, "annule", "/annuler", nullptr);
    forgetRemindersOfPurchase(shown.id);
    co_return cancelled.purchase;
}
