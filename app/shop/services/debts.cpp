/*
 * Loads debts and their payments, notes new debts, and cancels, reschedules and settles them. A
 * write first makes its DebtReminder, then goes through recordOnce, changeOnce or editOnce, and
 * then applies the outcome to what is loaded: the list with its balances, and for an edit also the
 * debt's file and the client's file. Cancelling and settling compare the amount paid as the user
 * knows it with what the service tells, and refuse when the two differ. Settling shares one
 * Settling record among its callbacks, which carries the service's latest answer from step to
 * step.
 */
#include "app/shop/services/debts.h"

#include "app/core/destinations.h"
#include "app/core/write_once.h"
#include "app/kit/text_format.h"
#include "app/shop/services/clients.h"
#include "app/shop/services/debt_reminders.h"
#include "app/shop/services/payments.h"

namespace {

QString pathOf(qint64 id) { return QString{"/dettes/%1"}.arg(id); }

// An invalid date stands for no choice of day.
QDate dayOrToday(const QDate& day) { return day.isValid() ? day : now().date(); }

// For EtatDette::tout no state is added, and only the type narrows the list.
Json queryFor(const DebtFilters& filters, qint64 page) {
    Json query = {{"page", page}, {"type", filters.type}};
    if (filters.state == EtatDette::reglees) query["statut"] = "soldee";
    if (filters.state == EtatDette::enRetard) query["echues"] = true;
    if (filters.state == EtatDette::ouvertes) query["ouvertes"] = true;
    return query;
}

DebtsPage pageIn(const Json& answer) {
    const Json& balances = jsonAt(jsonAt(answer, "data"), "soldes");
    // An answer without balances gives the default ones, so the page itself can still be shown.
    return {dataIn<PageModel<DetteModel>>(answer),
            balances.is_object() ? readRecord<SoldesDettes>(balances) : SoldesDettes{}};
}

Task<DebtsPage> fetchDebtsPage(Providers providers, DebtFilters filters, qint64 page) {
    // Made before the request, so that debts arriving after a change of user schedule nothing.
    const DebtReminder remind = debtReminder(providers);
    DebtsPage found = pageIn(co_await ApiClient{providers}.getJson("/dettes", queryFor(filters, page)));
    // Later pages leave the notifications as they are.
    if (page == 1) remind(found.elements);
    co_return found;
}

}  // namespace

const PagedList<DebtsPage, DebtFilters> debtsListProvider = pagedList<fetchDebtsPage>();

QStringList searchedTextsOf(const DetteModel& debt) { return {debt.tiers.value_or(""), debt.notes.value_or("")}; }

const Provider<DebtFilters> debtFiltersProvider{[](Ref& ref) {
    ref.markRevision();  // the balances are the same, whatever the filters
    return nothingChosen<DebtFilters>(ref);
}};

const Provider<QString> debtSearchProvider{nothingChosen<QString>};

// Has no request of its own: the balances come with the list under the filters in use, which is
// why they change together with it.
const Loader<SoldesDettes> debtBalancesProvider{[](Ref ref) -> Task<SoldesDettes> {
    const DebtFilters filters = ref.watch(debtFiltersProvider);
    co_return (co_await ref.watchLoaded(debtsListProvider, filters)).page.balances;
}};

static DebtFile fileIn(const Json& answer) {
    const Json& data = jsonAt(answer, "data");
    // Without a data object there is nothing to show, not even payments, so this fails instead of
    // giving an empty file.
    if (!data.is_object()) throw JsonFailure{"the debt is missing"};
    DebtFile file{.payments = recordsIn<DebtPaymentLine>(jsonAt(data, "paiements"))};
    // Both keys are needed to tell a debt from a mere envelope: an answer with only "paiements"
    // gives a file with payments and no debt, and callers have to check for that.
    if (data.contains("id") && data.contains("statut")) file.debt = readRecord<DetteModel>(data);
    return file;
}

const Loader<DebtFile, qint64> debtFileProvider{
    [](Ref ref, qint64 id) -> Task<DebtFile> { co_return fileIn(co_await watchShopData(ref).getJson(pathOf(id))); }};

// Falls back to the row from the list while the file is loading, has failed, or came without the
// debt.
DetteModel latestDebt(const Loaded<DebtFile>& file, const DetteModel& shown) {
    return file.hasData() && file->debt ? *file->debt : shown;
}

// First the loaded file takes over the row that the user has just seen, so that an older state
// does not appear; then it is marked for loading, which also brings the payments up to date.
void readDebtAgain(const Providers& providers, const DetteModel& shown) {
    showChange(providers, debtFileProvider, shown.id, [&shown](DebtFile& file) { file.debt = shown; });
    providers.invalidate(debtFileProvider, shown.id);
}

static Task<PageModel<DetteModel>> openReceivables(Providers providers, qint64 page) {
    return ApiClient{providers}.getFresh<PageModel<DetteModel>>("/dettes",
                                                                queryFor({"creance", EtatDette::ouvertes}, page));
}

// Not every seller may read the client's file, where it stands.
Task<std::optional<DetteModel>> findReceivableOf(Providers providers, VenteModel sale) {
    const auto isOfSale = [id = sale.id](const DetteModel& debt) { return debt.venteId == id; };
    // The client's file takes one request, the open receivables perhaps several pages. They are
    // searched when the sale has no client, the user may not read the file, or the file does not
    // hold the debt.
    if (sale.client && canAccess("/clients", providers.read(sessionProvider).session)) {
        const ClientDetail file = co_await clientFileNow(providers, sale.client->id);
        const auto debt = std::ranges::find_if(file.dettes, isOfSale);
        if (debt != file.dettes.end()) co_return *debt;
    }
    co_return co_await findInPages<DetteModel>([=](qint64 page) { return openReceivables(providers, page); }, isOfSale);
}

// --- What is on the screen shows a change before it is loaded again, whether or not it can be

namespace {

using Edit = std::function<void(DetteModel& debt)>;

struct Edited {
    DetteModel before, now;
};

// Gives copies from both before and after the edit, because totals have to lose the old amount and
// gain the new one. Nothing comes back when the row is not loaded.
std::optional<Edited> editRow(std::vector<DetteModel>& rows, qint64 id, const Edit& edit) {
    const auto row = std::ranges::find(rows, id, &DetteModel::id);
    if (row == rows.end()) return std::nullopt;
    const DetteModel before = *row;
    edit(*row);
    return Edited{before, *row};
}

// Called with -1 for the old state and 1 for the new. A receivable that goes from 5000 to 2000
// left takes off 5000 and one debt, then adds 2000 and one debt: 3000 less, and the same number. A
// debt that is not open counts for nothing, so one that closes is only taken off.
void count(SoldesDettes& balances, const DetteModel& debt, int sign) {
    if (!debt.isOpen()) return;
    (debt.isReceivable() ? balances.creances : balances.dettes) += sign * debt.resteAPayer;
    (debt.isReceivable() ? balances.nombreCreances : balances.nombreDettes) += sign;
}

// The edit runs on separate copies of the debt that may differ in age: the one for the reminder,
// the list's row, the file's and the client's. It should therefore set values and not add to them,
// so that the copies agree afterwards.
void showEdited(const Providers& providers, const DebtReminder& remind, const DetteModel& debt, const Edit& edit) {
    DetteModel now = debt;
    edit(now);
    remind({now});
    showChange(providers, debtsListProvider, providers.read(debtFiltersProvider), [&](auto& list) {
        std::optional<Edited> edited;
        list.changeRecords([&](auto& all) { edited = editRow(all, debt.id, edit); });
        // A debt outside the loaded rows leaves the balances alone too, since its former share in
        // them is not known here.
        if (!edited) return;
        count(list.page.balances, edited->before, -1);
        count(list.page.balances, edited->now, 1);
    });
    showChange(providers, debtFileProvider, debt.id, [&](DebtFile& file) {
        // A file that came with payments only takes the caller's debt first, so that the edit has
        // something to work on.
        if (!file.debt) file.debt = debt;
        edit(*file.debt);
    });
    if (!debt.clientId) return;
    showChange(providers, clientDetailProvider, *debt.clientId, [&](ClientDetail& file) {
        const auto edited = editRow(file.dettes, debt.id, edit);
        if (!edited) return;
        // Works from copies, so the row may be erased right after. If 5000 was left and now 2000
        // is, the client owes 3000 less.
        file.totalDu += edited->now.resteAPayer - edited->before.resteAPayer;
        std::erase_if(file.dettes, [](const DetteModel& row) { return !row.isOpen(); });
    });
}

void showNoted(const Providers& providers, const DetteModel& debt) {
    const DebtFilters filters = providers.read(debtFiltersProvider);
    // A debt just noted is not put into the lists of settled or overdue ones, nor, below, into a
    // list of the other type.
    const bool isOfState = filters.state != EtatDette::reglees && filters.state != EtatDette::enRetard;
    if (!isOfState || (!filters.type.isEmpty() && filters.type != debt.type)) return;
    // The balances count the debt only if it was really added; otherwise it could be counted
    // twice.
    if (showAdded(providers, debtsListProvider, filters, debt))
        showChange(providers, debtsListProvider, filters, [&](auto& list) { count(list.page.balances, debt, 1); });
}

}  // namespace

// --- Noting a debt

namespace {

// Another party, direction or amount is None. The same 5000 for the same client with another due
// date is Similar, and with the same dates and notes Equal. It goes no higher, since one client
// can owe the same sum twice on one day.
Likeness likeness(const NewDebt& typed, const DetteModel& found) {
    const bool isSameParty =
        typed.clientId ? found.clientId == typed.clientId : found.tiers.value_or(QString{}) == typed.party.trimmed();
    if (!isSameParty || found.isReceivable() != typed.isReceivable || found.montant != typed.amount)
        return Likeness::None;
    // A missing date becomes an invalid QDate, and two of those are equal, so a debt without a due
    // date matches another without one.
    const auto day = [](const std::optional<DateTime>& date) { return date ? date->date() : QDate{}; };
    const bool isSame = day(dateIn(found.dateDette)) == typed.date &&
                        day(found.dueDate()) == typed.dueDate.value_or(QDate{}) &&
                        found.notes.value_or(QString{}) == typed.notes.trimmed();
    return isSame ? Likeness::Equal : Likeness::Similar;
}

QString described(const DetteModel& debt) {
    return debt.tiers.value_or("—") + " · " + formatMoney(debt.montant) + clockSuffix(dateIn(debt.dateDette));
}

// Names the party in one way only: with a client id the free name is emptied, and withoutEmpty
// drops it. Both directions share one path, so the key adds the type to keep them apart.
RecordWrite<DetteModel> writeOf(const NewDebt& debt) {
    const QString type = debt.isReceivable ? "creance" : "dette";
    const Json body = withoutEmpty({{"type", type},
                                    {"montant", debt.amount},
                                    {"client_id", debt.clientId},
                                    {"tiers_libre", debt.clientId ? QString{} : debt.party.trimmed()},
                                    {"date_dette", debt.date},
                                    {"date_echeance", debt.dueDate},
                                    {"notes", debt.notes.trimmed()}});
    return {.path = "/dettes",
            .body = body,
            .likeness = [=](const DetteModel& found) { return likeness(debt, found); },
            .text = described,
            .begun = debt.begun,
            .query = {{"type", type}},
            .key = "/dettes/" + type};
}

}  // namespace

Task<void> prepareDebt(Providers providers, NewDebt debt) { return prepareRecord(providers, writeOf(debt)); }

Task<DetteModel> createDebt(Providers providers, NewDebt debt) {
    // Filled in before writeOf, because the day goes into the body and into the comparison alike;
    // an unset day would not match the record that the service dates today.
    debt.date = dayOrToday(debt.date);
    const DebtReminder remind = debtReminder(providers);
    const DetteModel noted = co_await recordOnce(providers, writeOf(debt));
    remind({noted});
    showNoted(providers, noted);
    co_return noted;
}

// --- Changing one

namespace {

// A colleague was quicker, and the user has to know. The next attempt begins with what was told now, though the line
// may be too slow to load it again by then.
[[noreturn]] void refuse(const Providers& providers, const DebtFile& now, const QString& why) {
    const ApiException refusal = changedMeanwhile(providers, why);
    // Needs `now.debt`, which both callers have checked. With the new state in the file,
    // latestDebt gives the present amount paid, and the next attempt is compared with that.
    providers.setData(debtFileProvider, now.debt->id, now);
    throw refusal;
}

// Any difference refuses, more paid or less: if the user knows of 2000 and the service tells 5000,
// the change stops here. An answer without the debt leaves nothing to compare and passes.
void checkPaidSoFar(const Providers& providers, const DebtFile& now, qint64 known) {
    if (now.debt && now.debt->montantPaye != known)
        refuse(providers, now, tellPayment(known, now.debt->montantPaye, now.debt->resteAPayer));
}

// Fails when it would take more back than the user knows of.
Task<bool> isCancelledNow(Providers providers, DetteModel debt) {
    const DebtFile now = fileIn(co_await ApiClient{providers}.getFresh(pathOf(debt.id)));
    // Comes before the check of payments: a debt that is already cancelled is what the user
    // wanted, whatever was paid on it.
    if (now.debt && now.debt->isCancelled()) co_return true;
    checkPaidSoFar(providers, now, debt.montantPaye);
    co_return false;
}

// The key is there even without a due date, as null, so that removing a date can be compared like
// any other change.
Json dueDateIn(const DetteModel& debt) {
    const auto due = debt.dueDate();
    return {{"date_echeance", due ? std::optional{due->date()} : std::nullopt}};
}

Task<Json> dueDateNow(Providers providers, DetteModel debt) {
    const DebtFile now = fileIn(co_await ApiClient{providers}.getFresh(pathOf(debt.id)));
    // Where the service does not send the debt along, the shown one stands in, and no change by
    // others is seen.
    co_return dueDateIn(now.debt.value_or(debt));
}

}  // namespace

Task<void> cancelDebt(Providers providers, DetteModel debt) {
    const DebtReminder remind = debtReminder(providers);
    const Condition isCancelled = [=] { return isCancelledNow(providers, debt); };
    // Run for its refusal alone; the result is not used. If a payment has come in since the debt
    // was shown, it throws before anything is posted.
    co_await isCancelled();
    co_await changeOnce(providers, {"POST", pathOf(debt.id) + "/annuler"}, isCancelled);
    showEdited(providers, remind, debt, [](DetteModel& shown) {
        shown.statut = "annulee";
        // Nothing is left to pay, so the client's total falls by the whole former rest.
        shown.resteAPayer = 0;
    });
}

Task<void> setDebtDueDate(Providers providers, DetteModel debt, std::optional<QDate> date) {
    // The record keeps the date as text, while the request takes the date itself; no date clears
    // it in both.
    const std::optional<QString> due = date ? std::optional{isoDate(*date)} : std::nullopt;
    const DebtReminder remind = debtReminder(providers);
    co_await editOnce(providers, {.write = {"POST", pathOf(debt.id) + "/echeance"},
                                  .typed = {{"date_echeance", date}},
                                  .shown = dueDateIn(debt),
                                  .now = [=] { return dueDateNow(providers, debt); }});
    showEdited(providers, remind, debt, [&due](DetteModel& shown) {
        shown.dateEcheance = due;
        shown.echue = false;
    });
}

// --- Settling

namespace {

// The debt's state while a payment is on its way.
struct Settling {
    qint64 paidBefore;  // in all, as the user knows it
    DebtFile file;      // as the service last told it
};

// The amount decides whether it can be the same payment, and the method whether it is Equal or
// only Similar. The day is not compared.
Likeness likeness(const SettlementRequest& sent, const DebtPaymentLine& found) {
    if (found.montant != sent.amount) return Likeness::None;
    return found.mode == codeOf(sent.method) ? Likeness::Equal : Likeness::Similar;
}

QString described(const DetteModel& debt, const DebtPaymentLine& payment) {
    return joinKnown(
               {debt.tiers.value_or("—"), formatMoney(payment.montant), paymentLabel(payment.mode.value_or(""))}) +
           clockSuffix(payment.datePaiement);
}

// Does more than list the payments: it stores the fresh file in `settling`, where pay and the text
// shown to the user read it.
Task<std::vector<DebtPaymentLine>> paymentsNow(Providers providers, qint64 debt, std::shared_ptr<Settling> settling) {
    settling->file = fileIn(co_await ApiClient{providers}.getFresh(pathOf(debt)));
    std::vector<DebtPaymentLine> payments = settling->file.payments;
    qint64 paid = 0;
    for (const DebtPaymentLine& payment : payments) paid += payment.montant;
    // Payments of 2000 and 3000 without ids both get 5000; once 1000 more is paid, all three get
    // 6000. Only the copy is changed, so the stored file keeps the payments as they were told.
    for (DebtPaymentLine& payment : payments)
        if (payment.id == 0) payment.id = paid;  // it grows with each payment, as identifiers do
    co_return payments;
}

// Relies on paymentsNow having run before, since both checks look at the stored file and an empty
// one passes them. The service answers with the debt and not with the payment, so the debt goes
// into `settling` and the line returned is a blank one.
Task<DebtPaymentLine> pay(Providers providers, std::shared_ptr<Settling> settling, QString path, Json body) {
    const DebtFile& now = settling->file;
    if (now.debt && now.debt->isCancelled()) refuse(providers, now, "Cette dette vient d’être annulée.");
    checkPaidSoFar(providers, now, settling->paidBefore);
    settling->file.debt = co_await ApiClient{providers}.post<DetteModel>(path, std::move(body));
    co_return DebtPaymentLine{};
}

}  // namespace

Task<void> settleDebt(Providers providers, DetteModel shown, SettlementRequest payment) {
    Json body = {{"montant", payment.amount}, {"mode", codeOf(payment.method)}, {"date_paiement", payment.date}};
    // Left out when it is not known, so that the service is not told a yes or no that nobody gave.
    if (payment.isInBudget) body["dans_le_budget"] = *payment.isInBudget;
    // Shared, because the callbacks below and this function all work on it: `latest` stores the
    // file, `text` raises the amount known, `send` checks both and stores the debt after payment,
    // and the end of this function shows it.
    const auto settling = std::make_shared<Settling>(shown.montantPaye);
    const DebtReminder remind = debtReminder(providers);
    const QString path = pathOf(shown.id) + "/regler";
    // Raises the known amount as well as wording the payment. If the user knew of 2000 and the
    // service tells 5000, paidBefore becomes 5000, and the check in pay then lets a confirmed
    // payment through.
    const auto text = [=](const DebtPaymentLine& found) {
        // The user who is asked about this payment knows it from then on.
        if (const auto& now = settling->file.debt) settling->paidBefore = now->montantPaye;
        return described(shown, found);
    };
    const auto send = [=] {
        Json dated = body;
        dated["date_paiement"] = dayOrToday(payment.date);  // the service may have told the time only just now
        return pay(providers, settling, path, dated);
    };
    co_await recordOnce<DebtPaymentLine>(
        providers, {.path = path,
                    .body = body,
                    .likeness = [=](const DebtPaymentLine& found) { return likeness(payment, found); },
                    .text = text,
                    .begun = payment.begun,
                    .send = send,
                    .latest = [=] { return paymentsNow(providers, shown.id, settling); }});
    // The debt is the answer to the payment, or else the last one read. It replaces each copy
    // whole, so the rest, the status and the amount paid stay consistent. If the service told
    // none, the screen waits for the reload.
    if (const auto& now = settling->file.debt)
        showEdited(providers, remind, shown, [&now](DetteModel& debt) { debt = *now; });
}
