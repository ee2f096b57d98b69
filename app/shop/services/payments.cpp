/*
 * Lists the journal of payments, totals and labels its entries, and records or cancels payments.
 * Writes go through recordOnce or changeOnce, which are handed functions that compare with, or ask
 * for, what the service already holds, so that a lost answer can be cleared up. Free payments are
 * compared field by field, but a payment on a sale is recognised by the sum paid on that sale.
 * Collecting therefore shares one sale object between the steps that fetch it, check it and change
 * it. Afterwards the journal is updated under the direction that is chosen at that moment.
 */
#include "app/shop/services/payments.h"

#include "app/core/write_once.h"
#include "app/kit/text_format.h"
#include "app/shop/services/debt_reminders.h"
#include "app/shop/services/debts.h"
#include "app/shop/services/sales.h"

using Payments = PageModel<PaiementModel>;

static Task<Payments> fetchPaymentsPage(Providers providers, QString direction, qint64 page) {
    return ApiClient{providers}.get<Payments>("/paiements", {{"page", page}, {"sens", direction}});
}

// Asks the same as fetchPaymentsPage, but through getFresh, for the searches whose result depends
// on the present state: paymentAtSale and isCancelledNow.
static Task<Payments> paymentsNow(Providers providers, QString direction, qint64 page) {
    return ApiClient{providers}.getFresh<Payments>("/paiements", {{"page", page}, {"sens", direction}});
}

const PagedList<Payments, QString> paymentsListProvider =
    pagedList<fetchPaymentsPage>("La suite du journal n’a pas pu être chargée.");

const Provider<QString> journalDirectionProvider{nothingChosen<QString>}, journalSearchProvider{nothingChosen<QString>};

// Cancelled payments count on neither side: 5000 in, 2000 out and a cancelled 1000 give 5000 and
// 2000.
JournalTotals journalTotals(const std::vector<PaiementModel>& payments) {
    JournalTotals totals;
    for (const PaiementModel& payment : payments)
        if (!payment.isCancelled())
            (payment.isIncoming() ? totals.incoming : totals.outgoing) += double(payment.montant);
    return totals;
}

// The debt is looked at first because a payment collected on a sale with a debt carries both
// identifiers, and is then labelled as "Créance".
QString paymentOriginLabel(const PaiementModel& payment) {
    if (payment.detteId) return payment.isIncoming() ? "Créance" : "Dette";
    if (payment.venteId) return "Vente";
    if (payment.achatId) return "Achat";
    if (payment.commandeId) return "Commande";
    return payment.isIncoming() ? "Encaissement" : "Décaissement";
}

// Here the sale comes before the debt, unlike in paymentOriginLabel: a payment with sale 12 and
// debt 5 reads "Vente #12".
QString paymentOriginReference(const PaiementModel& payment) {
    const std::pair<const char*, std::optional<qint64>> origins[]{{"Vente", payment.venteId},
                                                                  {"Achat", payment.achatId},
                                                                  {"Dette", payment.detteId},
                                                                  {"Commande", payment.commandeId}};
    for (const auto& [name, id] : origins)
        if (id) return QString{"%1 #%2"}.arg(name).arg(*id);
    return "Libre";
}

// Expects two different sums, since equal ones would read as a cancellation. Known 5000 and paid
// 8000 tell of a payment recorded; known 8000 and paid 5000 tell of one cancelled.
QString tellPayment(qint64 known, qint64 paid, qint64 rest) {
    const QString change = paid > known ? "enregistré" : "annulé";
    return "Un règlement vient d’être " + change + " : il reste " + formatMoney(rest) + ".";
}

// --- A free payment

namespace {

// Direction, amount and client must agree, and the payment must belong to nothing else; otherwise
// it is no candidate. Method, reference and notes then decide between Equal and Similar. Texts are
// trimmed as writeOf sends them, and a missing one equals an empty one.
Likeness likeness(const FreePayment& typed, const PaiementModel& found) {
    const bool isFree = !found.venteId && !found.achatId && !found.detteId && !found.commandeId;
    const auto client = found.client ? std::optional{found.client->id} : std::nullopt;
    if (!isFree || found.isIncoming() != typed.isIncoming || found.montant != typed.amount || client != typed.clientId)
        return Likeness::None;
    const bool isSame = found.mode == codeOf(typed.method) &&
                        found.reference.value_or(QString{}) == typed.reference.trimmed() &&
                        found.notes.value_or(QString{}) == typed.notes.trimmed();
    return isSame ? Likeness::Equal : Likeness::Similar;
}

QString described(const PaiementModel& payment) {
    const QString from = payment.client ? payment.client->nom : paymentOriginLabel(payment);
    return from + " · " + formatMoney(payment.montant) + clockSuffix(payment.date());
}

QString directionOf(const FreePayment& payment) { return payment.isIncoming ? "entrant" : "sortant"; }

// Both prepareFreePayment and recordFreePayment build their write here, so they agree on path,
// body and key. The key holds the direction only, not the amount or the client.
RecordWrite<PaiementModel> writeOf(const FreePayment& payment) {
    const QString direction = directionOf(payment);
    const Json body = withoutEmpty({{"sens", direction},
                                    {"montant", payment.amount},
                                    {"mode", codeOf(payment.method)},
                                    {"client_id", payment.clientId},
                                    {"reference", payment.reference.trimmed()},
                                    {"notes", payment.notes.trimmed()}});
    return {.path = "/paiements",
            .body = body,
            .likeness = [=](const PaiementModel& found) { return likeness(payment, found); },
            .text = described,
            .begun = payment.begun,
            .query = {{"sens", direction}},
            .key = "/paiements/" + direction};
}

}  // namespace

Task<void> prepareFreePayment(Providers providers, FreePayment payment) {
    return prepareRecord(providers, writeOf(payment));
}

Task<PaiementModel> recordFreePayment(Providers providers, FreePayment payment) {
    const QString direction = directionOf(payment);
    const PaiementModel recorded = co_await recordOnce(providers, writeOf(payment));
    // The direction is read after the wait, as the user may have switched the journal meanwhile.
    // An empty one shows both directions; with "sortant" shown, an "entrant" payment isn't added.
    if (const QString shown = providers.read(journalDirectionProvider); shown.isEmpty() || shown == direction)
        showAdded(providers, paymentsListProvider, shown, recorded);
    co_return recorded;
}

// --- Collecting on a sale

namespace {

// The service tells no single payments on a sale, but what was paid on it in all grows with each, as identifiers do.
struct PaidInAll {
    // Holds the sum paid on the sale, not an identifier of a record.
    qint64 id = 0;
};

// Overwrites the shared sale as well as returning its sum, so that collect checks the sale as it
// was fetched last.
Task<std::vector<PaidInAll>> paidNow(Providers providers, std::shared_ptr<VenteModel> sale) {
    *sale = co_await ApiClient{providers}.getFresh<VenteModel>(QString{"/ventes/%1"}.arg(sale->id));
    co_return std::vector<PaidInAll>{{sale->montantPaye}};
}

// Refuses when the sum paid differs from what the user knows, or when the sale is cancelled;
// nothing has been sent by then. The body is this call's own copy, so the identifiers added below
// don't stay in the caller's.
Task<PaidInAll> collect(Providers providers, qint64 paidBefore, std::shared_ptr<VenteModel> sale, Json body) {
    if (sale->montantPaye != paidBefore || sale->isCancelled()) {
        const ApiException refusal = changedMeanwhile(
            providers, sale->isCancelled()
                           ? "Cette vente vient d’être annulée ou remplacée : cherchez le client dans vos ventes."
                           : tellPayment(paidBefore, sale->montantPaye, sale->amountDue()));
        providers.setData(saleDetailProvider, sale->id, *sale);  // the next attempt begins with it, on a slow line too
        throw refusal;
    }
    const qint64 amount = body["montant"];
    const DebtReminder remind = debtReminder(providers);
    std::optional<DetteModel> debt = co_await findReceivableOf(providers, *sale);
    if (debt) body["dette_id"] = debt->id;
    if (sale->client) body["client_id"] = sale->client->id;
    co_await ApiClient{providers}.post("/paiements", std::move(body));
    // What is left is worked out before montantPaye grows, while amountDue() still tells the state
    // before this payment. With 3000 paid, 7000 due and 2000 collected, 5000 is left and 5000 is
    // paid.
    sale->resteAPayer = sale->amountDue() - amount;
    sale->montantPaye += amount;
    if (debt) {
        // The debt is brought up to date here, without another request, so that the reminder gets
        // the new remainder. Less than 1 left counts as settled.
        debt->resteAPayer -= amount;
        if (debt->resteAPayer < 1) debt->statut = "soldee";
        remind({*debt});
    }
    co_return PaidInAll{sale->montantPaye};
}

}  // namespace

// The functions given to recordOnce share sale and paidBefore by pointer: what one of them learns,
// the next one sees. Copies would leave collect comparing with outdated sums.
Task<VenteModel> collectOnSale(Providers providers, VenteModel shown, SettlementRequest payment) {
    const Json body = {
        {"sens", "entrant"}, {"montant", payment.amount}, {"mode", codeOf(payment.method)}, {"vente_id", shown.id}};
    const auto sale = std::make_shared<VenteModel>(shown);                // as the service last told it
    const auto paidBefore = std::make_shared<qint64>(shown.montantPaye);  // as the user knows it
    // With 3000 known and 2000 to collect, a sum of 3000 or 5000 is Equal and a sum of 4000 only
    // Similar. No sum is ruled out altogether.
    const auto likeness = [=, amount = payment.amount](const PaidInAll& found) {
        const bool isShownWithIt = found.id == *paidBefore;  // the screen has been loaded again since it was sent
        return isShownWithIt || found.id == *paidBefore + amount ? Likeness::Equal : Likeness::Similar;
    };
    // Describing a sum also moves paidBefore to it. The send function reads paidBefore when it is
    // called, so collect doesn't refuse over a change that the user has just been told of.
    const auto text = [=](const PaidInAll& found) {
        *paidBefore = found.id;  // the user who is asked about it knows it from then on
        return sale->numero + " · " + formatMoney(found.id) + " encaissés en tout";
    };
    co_await recordOnce<PaidInAll>(providers, {.path = QString{"/ventes/%1/paiements"}.arg(shown.id),
                                               .body = body,
                                               .likeness = likeness,
                                               .text = text,
                                               .begun = payment.begun,
                                               .send = [=] { return collect(providers, *paidBefore, sale, body); },
                                               .latest = [=] { return paidNow(providers, sale); }});
    co_return *sale;
}

// The journal's payments aren't found by their sale.
Task<std::optional<PaiementModel>> paymentAtSale(Providers providers, VenteModel sale) {
    // Without a date the present stands in, so that payments made before now don't count as later
    // than the sale.
    const DateTime sold = sale.saleDate().value_or(now());
    // A payment with a debt was collected afterwards on what was owed, so it isn't the one made at
    // the sale.
    const auto isAtSale = [](const PaiementModel& payment) { return payment.venteId && !payment.detteId; };
    const auto isWanted = [=, id = sale.id](const PaiementModel& payment) {
        return isAtSale(payment) && payment.venteId == id && !payment.isCancelled();
    };
    // A corrected sale keeps its old date, but not its identifier.
    const auto isLater = [=, id = sale.id](const PaiementModel& payment) {
        // Payments made at a sale are ordered by the sale's identifier: for sale 40, one of sale
        // 42 is later and one of sale 38 isn't. Others go by date, and one without a date doesn't
        // count as later.
        return isAtSale(payment) ? *payment.venteId > id : sold.isBefore(payment.date().value_or(sold));
    };
    return findInOrder<PaiementModel>([=](qint64 page) { return paymentsNow(providers, "entrant", page); }, isWanted,
                                      isLater);
}

// --- Cancelling

namespace {

// The page of the journal that a payment is shown on.
qint64 shownPageOf(const Providers& providers, const QString& direction, qint64 id) {
    const auto* journal = providers.peek(paymentsListProvider, direction);
    if (!journal || !journal->hasData()) return 1;
    const auto& shown = *(*journal)->all;
    const auto row = std::ranges::find(shown, id, &PaiementModel::id);
    return row == shown.end() ? 1 : 1 + (row - shown.begin()) / std::max<qint64>((*journal)->firstCount, 1);
}

// It stands there still, or a little further down once others were recorded.
Task<bool> isCancelledNow(Providers providers, QString direction, qint64 page, qint64 id) {
    constexpr qint64 mostPages = 3;
    for (const qint64 end = page + mostPages; page < end; ++page) {
        const Payments journal = co_await paymentsNow(providers, direction, page);
        const auto now = std::ranges::find(journal.elements, id, &PaiementModel::id);
        if (now != journal.elements.end()) co_return now->isCancelled();
    }
    co_return false;
}

}  // namespace

Task<void> cancelPayment(Providers providers, PaiementModel payment) {
    const QString direction = providers.read(journalDirectionProvider);
    // Direction and page are settled before the request, while the list still stands as the user
    // saw it; the check needs both to find the payment again.
    const qint64 page = shownPageOf(providers, direction, payment.id);
    co_await changeOnce(providers, {"POST", QString{"/paiements/%1/annuler"}.arg(payment.id)},
                        [=] { return isCancelledNow(providers, direction, page, payment.id); });
    payment.statut = "annule";
    // The direction is read again, because the journal may show another one by the time the
    // cancellation is through.
    showChanged(providers, paymentsListProvider, providers.read(journalDirectionProvider), payment);
}
