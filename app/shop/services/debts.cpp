#include "app/shop/services/debts.h"

#include <set>

#include "app/kit/text_format.h"
#include "app/records/value.h"
#include "app/shop/services/debt_reminders.h"

namespace {

ApiClient client(const Providers& providers) { return providers.read(apiClientProvider); }

QString pathOf(qint64 id) { return QString{"/dettes/%1"}.arg(id); }

Json queryFor(const DebtFilters& filters, qint64 page) {
    Json query = {{"page", page}};
    if (!filters.type.isEmpty()) query["type"] = filters.type;
    if (filters.state == EtatDette::reglees) query["statut"] = "soldee";
    if (filters.state == EtatDette::enRetard) query["echues"] = true;
    if (filters.state == EtatDette::ouvertes) query["ouvertes"] = true;
    return query;
}

Task<DebtsPage> fetchDebtsPage(Providers providers, DebtFilters filters, qint64 page) {
    const Json answer = co_await client(providers).getJson("/dettes", queryFor(filters, page));
    const Json& data = jsonAt(answer, "data").is_object() ? jsonAt(answer, "data") : answer;
    const Json& debts = jsonAt(data, "dettes").is_object() ? jsonAt(data, "dettes") : data;
    const Json& balances = jsonAt(data, "soldes");
    const DebtsPage found{parsePaginatedPage<DetteModel>(pageEnvelope(debts)),
                          balances.is_object() ? readRecord<SoldesDettes>(balances) : SoldesDettes{}};
    if (page == 1) start(syncDueDateReminders(found.elements), "Rappels d echeance non planifies : ");
    co_return found;
}

}  // namespace

const PagedList<DebtsPage, DebtFilters> debtsListProvider = pagedList<fetchDebtsPage>();

std::vector<DetteModel> debtsMatching(const QString& search, const std::vector<DetteModel>& debts) {
    const QString wanted = searchForm(search);
    const auto holdsIt = [&wanted](const std::optional<QString>& text) {
        return text && searchForm(*text).contains(wanted);
    };
    std::vector<DetteModel> found;
    std::copy_if(debts.begin(), debts.end(), std::back_inserter(found), [&](const DetteModel& debt) {
        return wanted.isEmpty() || holdsIt(debt.tiers) || holdsIt(debt.notes);
    });
    return found;
}

const Provider<DebtFilters> debtFiltersProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    return DebtFilters{};
}};

const Provider<QString> debtSearchProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    return QString{};
}};

const Loader<SoldesDettes> debtBalancesProvider{[](Ref ref) -> Task<SoldesDettes> {
    const DebtFilters filters = ref.watch(debtFiltersProvider);
    ref.watch(debtsListProvider, filters);
    co_return (co_await ref.load(debtsListProvider, filters)).page.balances;
}};

const Loader<DebtFile, qint64> debtFileProvider{[](Ref ref, qint64 id) -> Task<DebtFile> {
    ref.watch(shopDataRevisionProvider);
    const ApiClient client = ref.watch(apiClientProvider);
    const Json answer = co_await client.getJson(pathOf(id));
    const Json& data = jsonAt(answer, "data");
    DebtFile file;
    if (data.contains("id") && data.contains("statut")) file.debt = readRecord<DetteModel>(data);
    for (const Json& payment : objectsIn(jsonAt(data, "paiements")))
        file.payments.push_back(readRecord<DebtPaymentLine>(payment));
    co_return file;
}};

DetteModel latestDebt(const Loaded<DebtFile>& file, const DetteModel& known) {
    return file.hasData() && !file.isLoading && file->debt ? *file->debt : known;
}

// --- Noting a debt

namespace {

struct UnansweredDebt {
    NewDebt debt;
    std::set<qint64> alike;  // known before
    bool operator==(const UnansweredDebt&) const = default;
};
const Provider<std::optional<UnansweredDebt>> unansweredDebtProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);  // another shop's debts are no answer
    return std::optional<UnansweredDebt>{};
}};

std::set<qint64> thoseLike(const NewDebt& debt, const std::vector<DetteModel>& known) {
    std::set<qint64> alike;
    for (const DetteModel& each : known) {
        const auto date = dateIn(each.dateDette);
        const bool isSameParty = debt.clientId ? each.clientId == debt.clientId : each.tiers == debt.party.trimmed();
        if (isSameParty && each.isReceivable() == debt.isReceivable && each.montant == debt.amount && date &&
            date->date() == debt.date)
            alike.insert(each.id);
    }
    return alike;
}

void rememberUnanswered(const Providers& providers, const NewDebt& debt) {
    const auto& list = providers.read(debtsListProvider, DebtFilters{});
    const std::vector<DetteModel> known = list.hasData() ? list->page.elements : std::vector<DetteModel>{};
    providers.set(unansweredDebtProvider, UnansweredDebt{debt, thoseLike(debt, known)});
}

// Whether an earlier attempt has noted this very debt. Fails when it has noted it otherwise, as it was typed then.
Task<bool> isNotedAlready(Providers providers, NewDebt debt) {
    const auto earlier = providers.read(unansweredDebtProvider);
    if (!earlier || earlier->debt.clientId != debt.clientId || earlier->debt.party != debt.party) co_return false;
    const QString type = earlier->debt.isReceivable ? "creance" : "dette";
    const DebtsPage latest = co_await fetchDebtsPage(providers, {type, EtatDette::ouvertes}, 1);
    expectFreshAnswer(providers);
    providers.set(unansweredDebtProvider, {});
    const std::set<qint64> alike = thoseLike(earlier->debt, latest.elements);
    if (std::ranges::includes(earlier->alike, alike)) co_return false;
    noteShopDataChange(providers);
    if (earlier->debt == debt) co_return true;
    throw ApiException{"Votre première saisie de " + formatMoney(earlier->debt.amount) + " est déjà enregistrée."};
}

}  // namespace

Task<void> createDebt(Providers providers, NewDebt debt) {
    if (co_await isNotedAlready(providers, debt)) co_return;
    Json body = {{"type", debt.isReceivable ? "creance" : "dette"}, {"montant", debt.amount}};
    if (debt.clientId)
        body["client_id"] = *debt.clientId;
    else
        body["tiers_libre"] = debt.party.trimmed();
    body["date_dette"] = isoDate(debt.date);
    if (debt.dueDate) body["date_echeance"] = isoDate(*debt.dueDate);
    if (const QString notes = debt.notes.trimmed(); !notes.isEmpty()) body["notes"] = notes;
    try {
        co_await client(providers).post("/dettes", std::move(body));
    } catch (const ApiException& failure) {
        if (failure.isInDoubt()) rememberUnanswered(providers, debt);
        throw;
    }
}

Task<void> cancelDebt(Providers providers, qint64 id) { co_await client(providers).post(pathOf(id) + "/annuler"); }

Task<void> setDebtDueDate(Providers providers, qint64 id, std::optional<QDate> date) {
    co_await client(providers).post(pathOf(id) + "/echeance",
                                    {{"date_echeance", date ? Json(isoDate(*date)) : Json{}}});
}

// --- Settling

namespace {

struct UnansweredPayment {
    qint64 amount, paidBefore;
    bool operator==(const UnansweredPayment&) const = default;
};
using PaymentsByDebt = std::map<qint64, UnansweredPayment>;
const Provider<PaymentsByDebt> unansweredPaymentsProvider{[](Ref&) { return PaymentsByDebt{}; }};

Task<DetteModel> currentDebt(Providers providers, qint64 id) {
    const Json answer = co_await client(providers).getJson(pathOf(id));
    expectFreshAnswer(providers);
    co_return readRecord<DetteModel>(jsonAt(answer, "data"));
}

// Whether an earlier attempt has recorded this very payment. Fails when the debt has changed in another way. Who has
// seen that payment on the debt means another one.
Task<bool> isSettledAlready(Providers providers, DetteModel shown, qint64 amount) {
    auto unanswered = providers.read(unansweredPaymentsProvider);
    if (!unanswered.contains(shown.id)) co_return false;
    const DetteModel current = co_await currentDebt(providers, shown.id);
    const UnansweredPayment earlier = unanswered.extract(shown.id).mapped();
    providers.set(unansweredPaymentsProvider, unanswered);
    if (shown.montantPaye != earlier.paidBefore) co_return false;
    if (current.montantPaye == earlier.paidBefore) co_return false;
    noteShopDataChange(providers);
    if (earlier.amount == amount && current.montantPaye == earlier.paidBefore + amount) co_return true;
    throw ApiException{"Un règlement vient d'être enregistré : il reste " + formatMoney(current.resteAPayer) + "."};
}

}  // namespace

Task<void> settleDebt(Providers providers, DetteModel debt, SettlementRequest payment) {
    if (co_await isSettledAlready(providers, debt, payment.amount)) co_return;
    Json body = {
        {"montant", payment.amount}, {"mode", codeOf(payment.method)}, {"date_paiement", isoDate(payment.date)}};
    if (payment.isInBudget) body["dans_le_budget"] = *payment.isInBudget;
    try {
        co_await client(providers).post(pathOf(debt.id) + "/regler", std::move(body));
    } catch (const ApiException& failure) {
        if (failure.isInDoubt()) {
            auto unanswered = providers.read(unansweredPaymentsProvider);
            unanswered[debt.id] = {payment.amount, debt.montantPaye};
            providers.set(unansweredPaymentsProvider, unanswered);
        }
        throw;
    }
}

bool isPaymentInDoubt(const Providers& providers, qint64 debt) {
    return providers.read(unansweredPaymentsProvider).contains(debt);
}
