#include "app/shop/services/purchases.h"

#include <set>

#include "app/core/lost_writes.h"
#include "app/kit/text_format.h"

namespace {

constexpr auto purchasesPath = "/achats";

ApiClient client(const Providers& providers) { return providers.read(apiClientProvider); }

QString pathOf(qint64 id) { return QString{"%1/%2"}.arg(purchasesPath).arg(id); }

AchatModel purchaseIn(const Json& answer) { return readRecord<AchatModel>(jsonAt(answer, "data")); }

PageModel<AchatModel> pageIn(Json answer) { return parsePaginatedPage<AchatModel>(pageEnvelope(std::move(answer))); }

Task<PageModel<AchatModel>> fetchPurchasesPage(Providers providers, QString state, qint64 page) {
    const Json query = {{"page", page}, {"statut", state.isEmpty() ? Json() : Json(state)}};
    co_return pageIn(co_await client(providers).getJson(purchasesPath, query));
}

QString nothingChosen(Ref& ref) {
    ref.watch(apiClientProvider);
    return {};
}

}  // namespace

const PagedList<PageModel<AchatModel>, QString> purchasesListProvider = pagedList<fetchPurchasesPage>();

const Loader<AchatModel, qint64> purchaseProvider{[](Ref ref, qint64 id) -> Task<AchatModel> {
    const ApiClient client = watchShopData(ref);
    co_return purchaseIn(co_await client.getJson(pathOf(id)));
}};

std::vector<AchatModel> purchasesMatching(const QString& search, const std::vector<AchatModel>& purchases) {
    const QString wanted = searchForm(search.trimmed());
    std::vector<AchatModel> found;
    std::ranges::copy_if(purchases, std::back_inserter(found), [&wanted](const AchatModel& purchase) {
        return searchForm(purchase.numero).contains(wanted) ||
               searchForm(purchase.fournisseur.value_or(QString{})).contains(wanted);
    });
    return found;
}

const Provider<QString> purchaseStateProvider{nothingChosen};
const Provider<QString> purchaseSearchProvider{nothingChosen};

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

qint64 NewPurchase::total() const {
    qint64 sum = 0;
    for (const Line& line : lines) sum += line.total();
    return sum;
}

namespace {

Task<AchatModel> postPurchase(Providers providers, QString path, Json body) {
    co_return purchaseIn(co_await client(providers).post(path, std::move(body)));
}

Task<std::vector<AchatModel>> latestPurchases(Providers providers) {
    co_return pageIn(co_await client(providers).getFresh(purchasesPath, {{"page", 1}})).elements;
}

Likeness likeness(const NewPurchase& typed, const AchatModel& found) {
    using Goods = std::multiset<std::tuple<qint64, qint64, qint64>>;  // whatever their order
    Goods typedGoods, foundGoods;
    for (const NewPurchase::Line& line : typed.lines) typedGoods.insert({line.product.id, line.quantity, line.price});
    for (const LigneAchat& line : found.articles)
        foundGoods.insert({line.produit ? line.produit->id : 0, line.quantite, line.prixUnitaire});
    if (!found.isPending() || typedGoods != foundGoods) return Likeness::None;
    return found.fournisseur.value_or(QString{}) == typed.supplier.trimmed() ? Likeness::Full : Likeness::Some;
}

QString described(const AchatModel& purchase) {
    return purchase.numero + " · " + purchase.fournisseur.value_or("—") + " · " + formatMoney(purchase.total);
}

// The next thing to do is to validate it: the list doesn't move then any more.
void showOnTop(const Providers& providers, const AchatModel& created) {
    const QString state = providers.read(purchaseStateProvider);
    if (!state.isEmpty() && state != created.statut) return;
    showChange(providers, purchasesListProvider, state, [&created](auto& list) {
        auto& known = list.page.elements;
        if (std::ranges::find(known, created.id, &AchatModel::id) != known.end()) return;
        known.insert(known.begin(), created);
        ++list.page.total;
    });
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
        providers, {.place = purchasesPath,
                    .send = [=] { return postPurchase(providers, purchasesPath, bodyOf(purchase)); },
                    .latest = [=] { return latestPurchases(providers); },
                    .likeness = [=](const AchatModel& found) { return likeness(purchase, found); },
                    .text = described,
                    .begun = purchase.begun});
    showOnTop(providers, created);
    co_return AchatModel{created};
}

// --- What becomes of it

namespace {

Task<std::optional<AchatModel>> purchaseOnceIn(Providers providers, qint64 id, QString state) {
    const AchatModel now = purchaseIn(co_await client(providers).getFresh(pathOf(id)));
    co_return now.statut == state ? std::optional{now} : std::nullopt;
}

Task<AchatModel> bringTo(Providers providers, qint64 id, QString state, QString verb, Json body) {
    const QString path = pathOf(id) + verb;
    const AchatModel changed =
        co_await changeOnce<AchatModel>(providers, {.place = path,
                                                    .send = [=] { return postPurchase(providers, path, body); },
                                                    .changed = [=] { return purchaseOnceIn(providers, id, state); }});
    showChange(providers, purchaseProvider, id, [&changed](AchatModel& known) { known = changed; });
    showChanged(providers, purchasesListProvider, providers.read(purchaseStateProvider), changed);
    co_return AchatModel{changed};
}

}  // namespace

Task<AchatModel> validatePurchase(Providers providers, qint64 id, ReceivedGoods received) {
    constexpr int conflict = 409;
    Json body = {{"mode_paiement", codeOf(received.method)}};
    if (received.paid) body["montant_paye"] = *received.paid;
    for (const auto& [line, numbers] : received.numbers)
        if (!numbers.isEmpty()) body["imeis"][std::to_string(line)] = numbers;
    const AchatModel validated = co_await bringTo(providers, id, "valide", "/valider", body);
    // An earlier attempt, or another device, may have told another amount.
    if (validated.montantPaye != received.paid.value_or(0))
        throw ApiException{"Cet achat était déjà validé, avec " + formatMoney(validated.montantPaye) +
                               " payés. Le reste se règle dans les dettes.",
                           conflict};
    co_return AchatModel{validated};
}

Task<AchatModel> cancelPurchase(Providers providers, qint64 id) {
    return bringTo(providers, id, "annule", "/annuler", nullptr);
}
