/*
 * Keeps what the shop owes and is owed: lists and shows debts, creates them, settles them with
 * payments, cancels them and moves their due date. The three handlers that change a debt get it
 * from openDebt(), which turns away cancelled and settled ones. Settling adds a Payment linked by
 * the debt's id, and what is left comes from shop.rest(). In the handlers that read a form,
 * refusals are gathered and form.finish() comes before the first change to the shop.
 */
#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

namespace server {

namespace {

Answer listDebts(Call& call) {
    const Shop& shop = *call.shop;
    const QString type = call.query("type"), state = call.query("statut");
    std::vector<const Debt*> found;
    for (auto debt = shop.debts.rbegin(); debt != shop.debts.rend(); ++debt) {
        // "creance" keeps the debts owed to the shop, and another type that isn't empty keeps
        // those the shop owes. An empty type keeps both.
        if (!type.isEmpty() && (type == "creance") != debt->isOwedToShop) continue;
        if (!state.isEmpty() && shop.state(*debt) != state) continue;
        if (call.isSet("echues") && !shop.isLate(*debt)) continue;
        if (call.isSet("ouvertes") && !shop.isOpen(*debt)) continue;
        found.push_back(&*debt);
    }
    // The balances are worked out from the whole shop, so the filters and the page don't change
    // them.
    return data({{"dettes", pageOf(call, found, [&](const Debt* debt) { return debtJson(shop, *debt); }).withMeta()},
                 {"soldes", balancesJson(shop)}});
}

Answer showDebt(Call& call) {
    const Debt& debt = named(call, call.shop->debts);
    Json told = debtJson(*call.shop, debt);
    told["paiements"] = Json::array();
    for (auto payment = call.shop->payments.rbegin(); payment != call.shop->payments.rend(); ++payment)
        if (payment->debt == debt.id && !payment->isCancelled)
            told["paiements"].push_back(paymentJson(*call.shop, *payment));
    return data(told);
}

Answer createDebt(Call& call) {
    Form form{call};
    // Without a date the debt counts from today, while a missing due date stays empty.
    Debt debt{.id = call.shop->newId(),
              .isOwedToShop = form.choice("type", {"creance", "dette"}) == "creance",
              .amount = form.amount("montant"),
              .date = form.date("date_dette").value_or(now().date()),
              .due = form.date("date_echeance"),
              .party = form.text("tiers_libre", 150),
              .notes = form.text("notes", 500),
              .client = form.id("client_id")};
    if (debt.client && !find(call.shop->clients, debt.client)) form.refuse("client_id", "Ce client n’existe pas.");
    // The refusal is put on the field that fits the direction: the client when the money is owed
    // to the shop, the free name when the shop owes it.
    if (!debt.client && debt.party.isEmpty())
        form.refuse(debt.isOwedToShop ? "client_id" : "tiers_libre", "Indiquez avec qui cette somme est à régler.");
    if (debt.date > now().date()) form.refuse("date_dette", "Cette date est dans le futur.");
    // A debt may fall due on its own day; only an earlier day is refused.
    if (debt.due && *debt.due < debt.date) form.refuse("date_echeance", "L’échéance vient avant la dette.");
    form.finish();
    call.shop->debts.push_back(debt);
    return created("Dette enregistrée.", debtJson(*call.shop, debt));
}

// Gives the stored debt itself, so changes made through the reference last. The cancelled state is
// tested first so that it gets its own message.
Debt& openDebt(Call& call) {
    Debt& debt = named(call, call.shop->debts);
    if (debt.isCancelled) throw Refusal{422, "Cette dette est annulée."};
    if (!call.shop->isOpen(debt)) throw Refusal{422, "Cette dette est déjà soldée."};
    return debt;
}

Answer settleDebt(Call& call) {
    const Debt& debt = openDebt(call);
    Form form{call};
    // The direction and the links are copied from the debt, not asked for: settling a debt owed to
    // the shop makes an incoming payment, and settling one of the shop's own makes an outgoing
    // one.
    Payment payment{.id = call.shop->newId(),
                    .isIncoming = debt.isOwedToShop,
                    .amount = form.amount("montant"),
                    .method = form.choice("mode", paymentMethods),
                    .date = paymentDate(form),
                    .client = debt.client,
                    .sale = debt.sale,
                    .purchase = debt.purchase,
                    .debt = debt.id,
                    .isInBudget = form.truth("dans_le_budget").value_or(true)};
    // Part payments are accepted. With 5000 left, 5000 passes and 5001 is refused.
    if (payment.amount > call.shop->rest(debt))
        form.refuse("montant", QString("Le reste à payer est de %1 F.").arg(call.shop->rest(debt)));
    const bool asksForBudget = !debt.sale && !debt.purchase;  // the money of a sale or purchase is counted already
    // The answer must be there exactly when the question is asked. For a debt from a sale or
    // purchase it must be missing, and isInBudget then stays at its default of true.
    if (form.truth("dans_le_budget").has_value() != asksForBudget)
        form.refuse("dans_le_budget",
                    asksForBudget ? "Répondez à cette question." : "Cette question ne se pose pas ici.");
    form.finish();
    call.shop->payments.push_back(payment);
    return data(debtJson(*call.shop, debt));
}

Answer cancelDebt(Call& call) {
    Debt& debt = openDebt(call);
    // The debt stays in the list with its payments; the flag alone makes openDebt() refuse it from
    // now on.
    debt.isCancelled = true;
    return data(debtJson(*call.shop, debt));
}

Answer setDueDate(Call& call) {
    Debt& debt = openDebt(call);
    Form form{call};
    const std::optional<QDate> due = form.date("date_echeance");
    // Today is still accepted. Without a date the check is skipped and the stored due date is
    // cleared below.
    if (due && *due < now().date()) form.refuse("date_echeance", "Choisissez un jour à venir.");
    form.finish();
    debt.due = due;
    return data(debtJson(*call.shop, debt));
}

}  // namespace

const Routes debtRoutes{
    {"GET /dettes", listDebts, Access::Member, "caisse ventes"},
    {"POST /dettes", createDebt, Access::Member, "caisse"},
    {"GET /dettes/:id", showDebt, Access::Member, "caisse"},
    {"POST /dettes/:id/regler", settleDebt, Access::Member, "caisse"},
    {"POST /dettes/:id/annuler", cancelDebt, Access::Member, "caisse"},
    {"POST /dettes/:id/echeance", setDueDate, Access::Member, "caisse"},
};

}  // namespace server
