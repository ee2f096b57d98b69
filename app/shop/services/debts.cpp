#include "app/shop/services/debts.h"

#include "app/core/lost_writes.h"
#include "app/core/session_store.h"
#include "app/kit/text_format.h"
#include "app/records/value.h"
#include "app/shop/services/clients.h"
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

DebtsPage pageIn(const Json& answer) {
    const Json& data = jsonAt(answer, "data").is_object() ? jsonAt(answer, "data") : answer;
    const Json& debts = jsonAt(data, "dettes").is_object() ? jsonAt(data, "dettes") : data;
    const Json& balances = jsonAt(data, "soldes");
    return {parsePaginatedPage<DetteModel>(pageEnvelope(debts)),
            balances.is_object() ? readRecord<SoldesDettes>(balances) : SoldesDettes{}};
}

Task<DebtsPage> fetchDebtsPage(Providers providers, DebtFilters filters, qint64 page) {
    const int session = providers.read(sessionRevisionProvider);
    DebtsPage found = pageIn(co_await client(providers).getJson("/dettes", queryFor(filters, page)));
    const bool isSameUser = providers.read(sessionRevisionProvider) == session;
    if (page == 1 && isSameUser) start(syncDueDateReminders(found.elements), "Rappels d echeance non planifies : ");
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

const Provider<DebtFilters> debtFiltersProvider{nothingChosen<DebtFilters>};

const Provider<QString> debtSearchProvider{nothingChosen<QString>};

const Loader<SoldesDettes> debtBalancesProvider{[](Ref ref) -> Task<SoldesDettes> {
    const DebtFilters filters = ref.watch(debtFiltersProvider);
    ref.watch(debtsListProvider, filters);
    co_return (co_await ref.load(debtsListProvider, filters)).page.balances;
}};

namespace {

DebtFile fileIn(const Json& answer) {
    const Json& data = jsonAt(answer, "data");
    DebtFile file{.payments = recordsIn<DebtPaymentLine>(jsonAt(data, "paiements"))};
    if (data.contains("id") && data.contains("statut")) file.debt = readRecord<DetteModel>(data);
    return file;
}

}  // namespace

const Loader<DebtFile, qint64> debtFileProvider{[](Ref ref, qint64 id) -> Task<DebtFile> {
    const ApiClient client = watchShopData(ref);
    co_return fileIn(co_await client.getJson(pathOf(id)));
}};

DetteModel latestDebt(const Loaded<DebtFile>& file, const DetteModel& known) {
    return file.hasData() && !file.isLoading && file->debt ? *file->debt : known;
}

namespace {

Task<PageModel<DetteModel>> openReceivables(Providers providers, qint64 page) {
    const Json query = queryFor({"creance", EtatDette::ouvertes}, page);
    co_return pageIn(co_await client(providers).getFresh("/dettes", query));
}

}  // namespace

Task<std::optional<DetteModel>> findReceivableOfSale(Providers providers, qint64 sale) {
    return findInPages<DetteModel>([=](qint64 page) { return openReceivables(providers, page); },
                                   [=](const DetteModel& debt) { return debt.venteId == sale; });
}

// --- What is on the screen shows a change before it is loaded again, whether or not it can be

namespace {

using Edit = std::function<void(DetteModel& debt)>;

struct Edited {
    DetteModel before, now;
};

std::optional<Edited> editRow(std::vector<DetteModel>& rows, qint64 id, const Edit& edit) {
    const auto row = std::ranges::find(rows, id, &DetteModel::id);
    if (row == rows.end()) return std::nullopt;
    const DetteModel before = *row;
    edit(*row);
    return Edited{before, *row};
}

void count(SoldesDettes& balances, const DetteModel& debt, int sign) {
    if (!debt.isOpen()) return;
    (debt.isReceivable() ? balances.creances : balances.dettes) += sign * debt.resteAPayer;
    (debt.isReceivable() ? balances.nombreCreances : balances.nombreDettes) += sign;
}

void showEdited(const Providers& providers, const DetteModel& debt, const Edit& edit) {
    showChange(providers, debtsListProvider, providers.read(debtFiltersProvider), [&](auto& list) {
        const auto edited = editRow(list.page.elements, debt.id, edit);
        if (!edited) return;
        count(list.page.balances, edited->before, -1);
        count(list.page.balances, edited->now, 1);
    });
    showChange(providers, debtFileProvider, debt.id, [&](DebtFile& file) {
        if (!file.debt) file.debt = debt;
        edit(*file.debt);
    });
    if (!debt.clientId) return;
    showChange(providers, clientDetailProvider, *debt.clientId, [&](ClientDetail& file) {
        const auto edited = editRow(file.dettes, debt.id, edit);
        if (!edited) return;
        file.totalDu += edited->now.resteAPayer - edited->before.resteAPayer;
        std::erase_if(file.dettes, [](const DetteModel& row) { return !row.isOpen(); });
    });
}

void showNoted(const Providers& providers, const DetteModel& debt) {
    const DebtFilters filters = providers.read(debtFiltersProvider);
    const bool isOfState = filters.state != EtatDette::reglees && filters.state != EtatDette::enRetard;
    if (!isOfState || (!filters.type.isEmpty() && filters.type != debt.type)) return;
    if (showAdded(providers, debtsListProvider, filters, debt))
        showChange(providers, debtsListProvider, filters, [&](auto& list) { count(list.page.balances, debt, 1); });
}

}  // namespace

// --- Noting a debt

namespace {

Task<DetteModel> postDebt(Providers providers, Json body) {
    const Json answer = co_await client(providers).post("/dettes", std::move(body));
    co_return readRecord<DetteModel>(jsonAt(answer, "data"));
}

Task<std::vector<DetteModel>> latestDebts(Providers providers, QString type) {
    co_return pageIn(co_await client(providers).getFresh("/dettes", queryFor({type}, 1))).elements;
}

Likeness likeness(const NewDebt& typed, const DetteModel& found) {
    const bool isSameParty =
        typed.clientId ? found.clientId == typed.clientId : found.tiers.value_or(QString{}) == typed.party.trimmed();
    if (!isSameParty || found.isReceivable() != typed.isReceivable || found.montant != typed.amount)
        return Likeness::None;
    const auto day = [](const std::optional<DateTime>& date) { return date ? date->date() : QDate{}; };
    const bool isSame = day(dateIn(found.dateDette)) == typed.date &&
                        day(found.dueDate()) == typed.dueDate.value_or(QDate{}) &&
                        found.notes.value_or(QString{}) == typed.notes.trimmed();
    return isSame ? Likeness::Full : Likeness::Some;
}

QString described(const DetteModel& debt) { return debt.tiers.value_or("—") + " · " + formatMoney(debt.montant); }

}  // namespace

Task<DetteModel> createDebt(Providers providers, NewDebt debt) {
    const QString type = debt.isReceivable ? "creance" : "dette";
    Json body = {{"type", type}, {"montant", debt.amount}};
    if (debt.clientId)
        body["client_id"] = *debt.clientId;
    else
        body["tiers_libre"] = debt.party.trimmed();
    body["date_dette"] = isoDate(debt.date);
    if (debt.dueDate) body["date_echeance"] = isoDate(*debt.dueDate);
    if (const QString notes = debt.notes.trimmed(); !notes.isEmpty()) body["notes"] = notes;
    const DetteModel noted = co_await recordOnce<DetteModel>(
        providers, {.place = "/dettes",
                    .send = [=] { return postDebt(providers, body); },
                    .latest = [=] { return latestDebts(providers, type); },
                    .likeness = [=](const DetteModel& found) { return likeness(debt, found); },
                    .text = described,
                    .begun = debt.begun});
    showNoted(providers, noted);
    co_return DetteModel{noted};
}

// --- Changing one

namespace {

using IsDone = std::function<bool(const DetteModel& now)>;

Task<DetteModel> sendChange(Providers providers, QString path, Json body) {
    co_await client(providers).post(path, std::move(body));
    co_return {};
}

Task<std::optional<DetteModel>> debtOnce(Providers providers, qint64 id, IsDone isDone) {
    const DebtFile now = fileIn(co_await client(providers).getFresh(pathOf(id)));
    if (!now.debt || !isDone(*now.debt)) co_return std::nullopt;
    co_return std::optional{*now.debt};
}

Task<void> change(Providers providers, qint64 id, QString verb, Json body, IsDone isDone) {
    const QString path = pathOf(id) + verb;
    co_await changeOnce<DetteModel>(providers, {.place = path + writeJson(body),
                                                .send = [=] { return sendChange(providers, path, body); },
                                                .changed = [=] { return debtOnce(providers, id, isDone); }});
}

}  // namespace

Task<void> cancelDebt(Providers providers, DetteModel debt) {
    co_await change(providers, debt.id, "/annuler", nullptr, [](const DetteModel& now) { return now.isCancelled(); });
    showEdited(providers, debt, [](DetteModel& shown) {
        shown.statut = "annulee";
        shown.resteAPayer = 0;
    });
}

Task<void> setDebtDueDate(Providers providers, DetteModel debt, std::optional<QDate> date) {
    const std::optional<QString> due = date ? std::optional{isoDate(*date)} : std::nullopt;
    const IsDone isDone = [date](const DetteModel& now) {
        const auto due = now.dueDate();
        return (due ? std::optional{due->date()} : std::nullopt) == date;
    };
    co_await change(providers, debt.id, "/echeance", {{"date_echeance", due ? Json(*due) : Json{}}}, isDone);
    showEdited(providers, debt, [&due](DetteModel& shown) {
        shown.dateEcheance = due;
        shown.echue = false;
    });
}

// --- Settling

namespace {

constexpr int conflict = 409;

// Reads the debt as it is now, and gives its payments.
Task<std::vector<DebtPaymentLine>> paymentsNow(Providers providers, qint64 debt, std::shared_ptr<DebtFile> file) {
    *file = fileIn(co_await client(providers).getFresh(pathOf(debt)));
    co_return std::vector{file->payments};
}

Task<DebtPaymentLine> postPayment(Providers providers, DetteModel shown, std::shared_ptr<DebtFile> file, Json body) {
    if (const auto& now = file->debt; now && now->montantPaye != shown.montantPaye) {
        noteShopDataChange(providers);
        throw ApiException{"Un règlement vient d'être enregistré : il reste " + formatMoney(now->resteAPayer) + ".",
                           conflict};
    }
    const Json answer = co_await client(providers).post(pathOf(shown.id) + "/regler", std::move(body));
    const auto paid = readRecord<DetteModel>(jsonAt(answer, "data"));
    showEdited(providers, shown, [&paid](DetteModel& debt) { debt = paid; });
    co_return {};
}

Likeness likeness(const SettlementRequest& typed, const DebtPaymentLine& found) {
    if (found.montant != typed.amount) return Likeness::None;
    const bool isSame =
        found.mode == codeOf(typed.method) && found.datePaiement && found.datePaiement->date() == typed.date;
    return isSame ? Likeness::Full : Likeness::Some;
}

}  // namespace

Task<void> settleDebt(Providers providers, DetteModel shown, SettlementRequest payment) {
    Json body = {
        {"montant", payment.amount}, {"mode", codeOf(payment.method)}, {"date_paiement", isoDate(payment.date)}};
    if (payment.isInBudget) body["dans_le_budget"] = *payment.isInBudget;
    const auto file = std::make_shared<DebtFile>();
    const QString party = shown.tiers.value_or("—");
    co_await recordOnce<DebtPaymentLine>(
        providers, {.place = pathOf(shown.id) + "/regler",
                    .send = [=] { return postPayment(providers, shown, file, body); },
                    .latest = [=] { return paymentsNow(providers, shown.id, file); },
                    .likeness = [=](const DebtPaymentLine& found) { return likeness(payment, found); },
                    .text = [=](const DebtPaymentLine& found) { return party + " · " + formatMoney(found.montant); },
                    .begun = payment.begun});
}
