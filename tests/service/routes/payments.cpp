/*
 * Lists, records and cancels the payments of a shop. A new payment can name a sale, a debt or
 * both; the checks pile up on the form, and the payment joins shop.payments only once
 * form.finish() has let it through. A cancelled payment stays in the list with a mark, and its
 * amount goes back onto a debt when it was tied to a sale or purchase but to no debt. The method
 * list and the date reading at the top also stand outside the anonymous namespace, since sales and
 * purchases accept the same methods.
 */
#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

namespace server {

const QStringList paymentMethods{"especes", "wave", "orange_money", "free_money", "virement", "cheque"};

// No date, or today's, gives the present moment, so the payment keeps its time of day; an earlier
// day gives its first moment. A future date is refused on the form but still returns a value, so
// the caller has to finish the form before it stores anything.
DateTime paymentDate(Form& form) {
    const std::optional<QDate> date = form.date("date_paiement");
    if (!date || *date == now().date()) return now();
    if (*date > now().date()) form.refuse("date_paiement", "Cette date est dans le futur.");
    return DateTime::from(date->startOfDay());
}

namespace {

Answer listPayments(Call& call) {
    // An empty value lists both directions, "entrant" the incoming payments, and any other value
    // the outgoing ones.
    const QString direction = call.query("sens");
    std::vector<const Payment*> found;
    // Walked backwards, so the payments recorded last come first.
    for (auto payment = call.shop->payments.rbegin(); payment != call.shop->payments.rend(); ++payment)
        if (direction.isEmpty() || (direction == "entrant") == payment->isIncoming) found.push_back(&*payment);
    return {pageOf(call, found, [&](const Payment* payment) { return paymentJson(*call.shop, *payment); }).withMeta()};
}

// Free, or on a sale: then also on the debt that the sale left.
Answer createPayment(Call& call) {
    Shop& shop = *call.shop;
    Form form{call};
    Payment payment{.id = shop.newId(),
                    .isIncoming = form.choice("sens", {"entrant", "sortant"}) == "entrant",
                    .amount = form.amount("montant"),
                    .method = form.choice("mode", paymentMethods),
                    .date = paymentDate(form),
                    .client = form.id("client_id"),
                    .sale = form.id("vente_id"),
                    .debt = form.id("dette_id"),
                    .reference = form.text("reference", 80),
                    .notes = form.text("notes", 500)};
    const Sale* sale = find(shop.sales, payment.sale);
    // A payment that names only a sale goes onto the first open debt of that sale. Once
    // payment.debt is set the condition fails, so later debts can't replace it.
    for (const Debt& debt : shop.debts)
        if (sale && !payment.debt && debt.sale == sale->id && shop.isOpen(debt)) payment.debt = debt.id;
    const Debt* debt = find(shop.debts, payment.debt);
    if (payment.client && !find(shop.clients, payment.client)) form.refuse("client_id", "Ce client n’existe pas.");
    if (payment.sale && !sale) form.refuse("vente_id", "Cette vente n’existe pas.");
    if (payment.debt && !debt) form.refuse("dette_id", "Cette dette n’existe pas.");
    if (debt && sale && debt->sale != sale->id) form.refuse("dette_id", "Cette dette ne vient pas de cette vente.");
    // The amount may exceed neither rest: 6000 against a debt with 5000 left is refused. The
    // message reads the sale only when there is no debt, and then the sale is known to exist.
    if ((sale && payment.amount > shop.rest(*sale)) || (debt && payment.amount > shop.rest(*debt)))
        form.refuse("montant",
                    QString("Le reste à payer est de %1 F.").arg(debt ? shop.rest(*debt) : shop.rest(*sale)));
    form.finish();
    shop.payments.push_back(payment);
    return created("Paiement enregistré.", paymentJson(shop, payment));
}

// Puts a cancelled payment back onto the debt of its sale or purchase, or onto a new one.
void oweAgain(Shop& shop, const Payment& payment) {
    const Purchase* purchase = find(shop.purchases, payment.purchase);
    if (payment.debt || (!payment.sale && !purchase)) return;
    // Both links must agree. After a sale of 10000 with 3000 paid at once, the debt stands at
    // 7000; cancelling that payment brings it back to 10000.
    for (Debt& debt : shop.debts)
        if (!debt.isCancelled && debt.sale == payment.sale && debt.purchase == payment.purchase) {
            debt.amount += payment.amount;
            return;
        }
    // Without a debt to raise, the cancelled amount becomes a debt of its own. Undoing an incoming
    // payment means that the shop is owed, undoing an outgoing one that the shop owes.
    shop.debts.push_back({.id = shop.newId(),
                          .isOwedToShop = payment.isIncoming,
                          .amount = payment.amount,
                          .date = now().date(),
                          .party = purchase ? purchase->supplier : QString{},
                          .client = payment.client,
                          .sale = payment.sale,
                          .purchase = payment.purchase});
}

Answer cancelPayment(Call& call) {
    Payment& payment = named(call, call.shop->payments);
    // A second cancellation has to stop here, or oweAgain would add the same amount to the debt
    // twice.
    if (payment.isCancelled) throw Refusal{422, "Ce paiement est déjà annulé."};
    payment.isCancelled = true;
    oweAgain(*call.shop, payment);
    return data(paymentJson(*call.shop, payment));
}

}  // namespace

const Routes paymentRoutes{
    {"GET /paiements", listPayments, Access::Member, "caisse"},
    {"POST /paiements", createPayment, Access::Member, "caisse ventes"},
    {"POST /paiements/:id/annuler", cancelPayment, Access::Member, "caisse"},
};

}  // namespace server
