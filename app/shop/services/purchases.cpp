#include "app/shop/services/purchases.h"

#include <set>

#include "app/core/write_once.h"
#include "app/kit/text_format.h"
#include "app/shop/services/debt_reminders.h"
#include "app/shop/services/payments.h"
#include "app/shop/services/stock.h"

namespace {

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
    return isSameSupplier ? Likeness::Equal : Likeness::Similar;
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
    // The user mostly validates the purchase next. It is shown at once, so that the list doesn't move under the pointer
    // then.
    if (const QString state = providers.read(purchaseStateProvider); state.isEmpty() || state == created.statut)
        showAdded(providers, purchasesListProvider, state, created);
    co_return created;
}

// --- What becomes of it

namespace {

using IsSo = std::function<bool(const AchatModel& now)>;

Task<std::optional<AchatModel>> onceSo(Providers providers, qint64 id, IsSo isDone) {
    const auto now = co_await ApiClient{providers}.getFresh<AchatModel>(pathOf(id));
    co_return isDone(now) ? std::optional{now} : std::nullopt;
}

Task<AchatModel> changePurchase(Providers providers, qint64 id, QString verb, Json body, IsSo isDone) {
    const QString path = pathOf(id) + verb;
    const RecordChange<AchatModel> change{.path = path,
                                          .send = [=] { return ApiClient{providers}.post<AchatModel>(path, body); },
                                          .changed = [=] { return onceSo(providers, id, isDone); }};
    const AchatModel changed = co_await changeOnce(providers, change);
    showChange(providers, purchaseProvider, id, [&changed](AchatModel& known) { known = changed; });
    showChanged(providers, purchasesListProvider, providers.read(purchaseStateProvider), changed);
    co_return changed;
}

// With what a purchase was validated, though nobody knows whether that has arrived.
using Validations = std::map<qint64, Json>;
const Provider<std::shared_ptr<Validations>> validationsInDoubtProvider{
    [](Ref&) { return std::make_shared<Validations>(); }};

}  // namespace

Task<AchatModel> validatePurchase(Providers providers, qint64 id, ReceivedGoods received) {
    Json body = {{"mode_paiement", codeOf(received.method)}};
    if (received.paid) body["montant_paye"] = *received.paid;
    for (const auto& [line, numbers] : received.numbers)
        if (!numbers.isEmpty()) body["imeis"][std::to_string(line)] = numbers;
    Json& inDoubt = (*providers.read(validationsInDoubtProvider))[id];
    // An earlier attempt or another device may have validated the purchase with other values.
    const auto isDone = [=, earlier = inDoubt, paid = received.paid.value_or(0)](const AchatModel& now) {
        if (!now.isValidated()) return false;
        if ((earlier.is_null() || earlier == body) && now.montantPaye == paid) return true;
        throw changedMeanwhile(providers,
                               "Cet achat était déjà validé, avec " + formatMoney(now.montantPaye) +
                                   " payés. Le reste se règle dans les dettes, un numéro se corrige dans le stock.");
    };
    if (!inDoubt.is_null()) co_await onceSo(providers, id, isDone);
    try {
        const AchatModel validated = co_await changePurchase(providers, id, "/valider", body, isDone);
        inDoubt = nullptr;
        co_return validated;
    } catch (const ApiException& failure) {
        inDoubt = failure.isInDoubt ? body : Json{};
        throw;
    }
}

Task<AchatModel> cancelPurchase(Providers providers, AchatModel shown) {
    const IsSo isCancelled = [=](const AchatModel& now) {
        if (shown.isPending() && now.isValidated())  // the user doesn't know that goods would leave the stock
            throw changedMeanwhile(providers, "Cet achat vient d’être validé : sa marchandise est en stock.");
        if (now.isValidated() && now.montantPaye != shown.montantPaye)
            throw changedMeanwhile(providers, tellPayment(shown.montantPaye, now.montantPaye, now.resteAPayer));
        return now.statut == u"annule";
    };
    co_await onceSo(providers, shown.id, isCancelled);
    const AchatModel cancelled = co_await changePurchase(providers, shown.id, "/annuler", nullptr, isCancelled);
    forgetRemindersOfPurchase(shown.id);
    co_return cancelled;
}
