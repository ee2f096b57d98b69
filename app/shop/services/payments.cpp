#include "app/shop/services/payments.h"

#include "app/core/lost_writes.h"
#include "app/kit/text_format.h"
#include "app/shop/services/debts.h"

namespace {

using Payments = PageModel<PaiementModel>;

ApiClient client(const Providers& providers) { return providers.read(apiClientProvider); }

Json queryFor(const QString& direction, qint64 page) {
    return {{"page", page}, {"sens", direction.isEmpty() ? Json() : Json(direction)}};
}

Payments pageIn(Json answer) { return parsePaginatedPage<PaiementModel>(pageEnvelope(std::move(answer))); }

Task<Payments> fetchPaymentsPage(Providers providers, QString direction, qint64 page) {
    co_return pageIn(co_await client(providers).getJson("/paiements", queryFor(direction, page)));
}

}  // namespace

const PagedList<Payments, QString> paymentsListProvider =
    pagedList<fetchPaymentsPage>("La suite du journal n'a pas pu être chargée.");

namespace {

Task<Payments> freshPayments(Providers providers, QString direction, qint64 page) {
    co_return pageIn(co_await client(providers).getFresh("/paiements", queryFor(direction, page)));
}

}  // namespace

const Provider<QString> journalDirectionProvider{nothingChosen<QString>}, journalSearchProvider{nothingChosen<QString>};

JournalTotals journalTotals(const std::vector<PaiementModel>& payments) {
    JournalTotals totals;
    for (const PaiementModel& payment : payments)
        if (!payment.isCancelled()) (payment.isIncoming() ? totals.incoming : totals.outgoing) += payment.montant;
    return totals;
}

QString paymentOriginLabel(const PaiementModel& payment) {
    if (payment.detteId) return payment.isIncoming() ? "Créance" : "Dette";
    if (payment.venteId) return "Vente";
    if (payment.achatId) return "Achat";
    if (payment.commandeId) return "Commande";
    return payment.isIncoming() ? "Encaissement" : "Décaissement";
}

QString paymentOriginReference(const PaiementModel& payment) {
    const std::pair<const char*, std::optional<qint64>> origins[]{{"Vente", payment.venteId},
                                                                  {"Achat", payment.achatId},
                                                                  {"Dette", payment.detteId},
                                                                  {"Commande", payment.commandeId}};
    for (const auto& [name, id] : origins)
        if (id) return QString{"%1 #%2"}.arg(name).arg(*id);
    return "Libre";
}

// --- A free payment

namespace {

Task<PaiementModel> postPayment(Providers providers, Json body) {
    const Json answer = co_await client(providers).post("/paiements", std::move(body));
    co_return readRecord<PaiementModel>(jsonAt(answer, "data"));
}

Task<std::vector<PaiementModel>> latestPayments(Providers providers, QString direction) {
    co_return (co_await freshPayments(providers, direction, 1)).elements;
}

Likeness likeness(const FreePayment& typed, const PaiementModel& found) {
    const bool isFree = !found.venteId && !found.achatId && !found.detteId && !found.commandeId;
    const auto client = found.client ? std::optional{found.client->id} : std::nullopt;
    if (!isFree || found.isIncoming() != typed.isIncoming || found.montant != typed.amount || client != typed.clientId)
        return Likeness::None;
    const bool isSame = found.mode == codeOf(typed.method) &&
                        found.reference.value_or(QString{}) == typed.reference.trimmed() &&
                        found.notes.value_or(QString{}) == typed.notes.trimmed();
    return isSame ? Likeness::Full : Likeness::Some;
}

QString described(const PaiementModel& payment) {
    return (payment.client ? payment.client->nom : paymentOriginLabel(payment)) + " · " + formatMoney(payment.montant);
}

}  // namespace

Task<PaiementModel> recordFreePayment(Providers providers, FreePayment payment) {
    const QString direction = payment.isIncoming ? "entrant" : "sortant";
    Json body = {{"sens", direction}, {"montant", payment.amount}, {"mode", codeOf(payment.method)}};
    if (payment.clientId) body["client_id"] = *payment.clientId;
    if (const QString text = payment.reference.trimmed(); !text.isEmpty()) body["reference"] = text;
    if (const QString text = payment.notes.trimmed(); !text.isEmpty()) body["notes"] = text;
    const PaiementModel recorded = co_await recordOnce<PaiementModel>(
        providers, {.place = "/paiements",
                    .send = [=] { return postPayment(providers, body); },
                    .latest = [=] { return latestPayments(providers, direction); },
                    .likeness = [=](const PaiementModel& found) { return likeness(payment, found); },
                    .text = described,
                    .begun = payment.begun});
    if (const QString shown = providers.read(journalDirectionProvider); shown.isEmpty() || shown == direction)
        showAdded(providers, paymentsListProvider, shown, recorded);
    co_return PaiementModel{recorded};
}

// --- Collecting on a sale

namespace {

// A sale's payments have no list of their own. What was paid on it only grows, as identifiers do.
struct PaidSoFar {
    qint64 id = 0;
};

Task<std::vector<PaidSoFar>> paidNow(Providers providers, qint64 sale, std::shared_ptr<VenteModel> now) {
    const Json answer = co_await client(providers).getFresh(QString{"/ventes/%1"}.arg(sale));
    *now = readRecord<VenteModel>(jsonAt(answer, "data"));
    co_return std::vector{PaidSoFar{now->montantPaye}};
}

Task<PaidSoFar> postCollected(Providers providers, VenteModel shown, std::shared_ptr<VenteModel> now, Json body) {
    constexpr int conflict = 409;
    if (now->montantPaye != shown.montantPaye || now->isCancelled()) {
        noteShopDataChange(providers);
        throw ApiException{now->isCancelled() ? "Cette vente vient d'être annulée."
                                              : "Un paiement vient d'être enregistré : il reste " +
                                                    formatMoney(now->amountDue()) + ".",
                           conflict};
    }
    if (const auto debt = co_await findReceivableOfSale(providers, shown.id)) body["dette_id"] = debt->id;
    if (shown.client) body["client_id"] = shown.client->id;
    co_await client(providers).post("/paiements", std::move(body));
    co_return PaidSoFar{};
}

}  // namespace

Task<void> collectOnSale(Providers providers, VenteModel shown, SettlementRequest payment) {
    const Json body = {
        {"sens", "entrant"}, {"montant", payment.amount}, {"mode", codeOf(payment.method)}, {"vente_id", shown.id}};
    const auto now = std::make_shared<VenteModel>();
    const auto likeness = [=](const PaidSoFar& found) {
        return found.id == shown.montantPaye + payment.amount ? Likeness::Full : Likeness::Some;
    };
    const auto text = [=](const PaidSoFar& found) {
        return shown.numero + " · " + formatMoney(found.id) + " encaissés en tout";
    };
    co_await recordOnce<PaidSoFar>(providers, {.place = QString{"/ventes/%1/paiements"}.arg(shown.id),
                                               .send = [=] { return postCollected(providers, shown, now, body); },
                                               .latest = [=] { return paidNow(providers, shown.id, now); },
                                               .likeness = likeness,
                                               .text = text,
                                               .begun = payment.begun});
}

// --- Cancelling

namespace {

Task<PaiementModel> postCancellation(Providers providers, QString path) {
    co_return readRecord<PaiementModel>(jsonAt(co_await client(providers).post(path), "data"));
}

Task<std::optional<PaiementModel>> cancelledPayment(Providers providers, PaiementModel payment) {
    const PageSource<PaiementModel> journal = [=](qint64 page) { return freshPayments(providers, payment.sens, page); };
    const auto isMeant = [id = payment.id](const PaiementModel& each) { return each.id == id; };
    const std::optional<PaiementModel> now = co_await findInPages<PaiementModel>(journal, isMeant);
    co_return now && now->isCancelled() ? std::optional{*now} : std::nullopt;
}

}  // namespace

Task<void> cancelPayment(Providers providers, PaiementModel payment) {
    const QString path = QString{"/paiements/%1/annuler"}.arg(payment.id);
    const PaiementModel cancelled = co_await changeOnce<PaiementModel>(
        providers, {.place = path,
                    .send = [=] { return postCancellation(providers, path); },
                    .changed = [=] { return cancelledPayment(providers, payment); }});
    showChanged(providers, paymentsListProvider, providers.read(journalDirectionProvider), cancelled);
}
