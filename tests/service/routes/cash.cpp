/*
 * Keeps the shop's money without storing a balance: each balance is summed again from the lines of
 * a box. Those lines come from two sources, trade that addTrade turns into lines and moves that
 * the owner wrote, and linesOf joins them. Setting the budget fixes the dates from which trade
 * counts. Cancelling marks an entry and leaves it in its list, so every sum and listing has to
 * skip marked ones. The history is built separately, from payments, expenses and moves.
 */
#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// The cash boxes, the budget, and the history of the shop's money.
namespace server {

namespace {

// A line of a box. "origine" says who wrote it: the service, a transfer or the owner.
struct BoxLine {
    // Lines derived from trade have id 0, as no stored move stands behind them; showBox turns it
    // into null.
    Id id;
    Francs amount;
    DateTime date;
    QString label, origin;
};

// The cost of the goods, which a sale brings back. A phone given in exchange is no money, and goods from another seller
// were paid at once.
Francs moneyBack(const Sale& sale) {
    // A phone that cost 100 000, sold against an old one taken at 30 000, brings back 70 000. The
    // result is negative if the exchange is worth more than the cost.
    Francs back = -sale.exchanged;
    for (const SaleLine& line : sale.lines)
        if (!line.isOffStock) back += line.quantity * line.cost;
    return back;
}

// The lines of the two boxes that fill by themselves from trade since the budget began.
void addTrade(const Shop& shop, const CashBox& box, std::vector<BoxLine>& lines) {
    // Without a budget there is no date to count from, and a free box holds nothing but the
    // owner's moves.
    if (!shop.budget || box.type == "libre") return;
    const bool isForPhones = box.type == "telephones";
    // The phone box starts again at each new budget, while the margin box runs on from the very
    // first one.
    const DateTime since = isForPhones ? shop.budget->since : shop.budget->first;
    const auto add = [&](const DateTime& date, Francs amount, const QString& label) {
        // A line dated exactly at `since` must pass, because the starting money below carries that
        // date.
        if (amount != 0 && !date.isBefore(since)) lines.push_back({0, amount, date, label, "tolvi"});
    };
    // What was declared, less what already lay in stock and in other boxes. With 1 000 000
    // declared and 750 000 elsewhere, the box opens at 250 000.
    if (isForPhones) add(since, shop.budget->declared - shop.budget->elsewhere, "Argent de départ");
    for (const Sale& sale : shop.sales) {
        if (sale.isCancelled) continue;
        // The cost returns with the sale, paid or not; the margin appears once nothing is left to
        // pay, and then under the date of the sale.
        if (isForPhones)
            add(sale.date, moneyBack(sale), "Prix d’achat de la vente " + sale.number);
        else if (shop.rest(sale) == 0)
            add(sale.date, sale.margin(), "Marge de la vente " + sale.number);
    }
    if (!isForPhones) return;
    // Goods that came in without a reference count as paid from this box. Phones taken in exchange
    // are left out because moneyBack has already deducted them.
    for (const Movement& movement : shop.movements)
        if (movement.type == "entree" && movement.reference.isEmpty() && movement.reason != "Reçu en échange")
            add(movement.date, -movement.quantity * movement.price, "Entrée en stock");
    for (const Expense& expense : shop.expenses)
        if (!expense.isCancelled) add(expense.date, -expense.amount, expense.reason);
    // Payments for a sale are skipped: the sale itself already brought its cost and margin, and
    // they would count twice.
    for (const Payment& payment : shop.payments)
        if (!payment.isCancelled && payment.isInBudget && !payment.sale) {
            const Purchase* purchase = find(shop.purchases, payment.purchase);
            add(payment.date, payment.isIncoming ? payment.amount : -payment.amount,
                purchase       ? "Achat " + purchase->number
                : payment.debt ? "Dette réglée"
                               : "Paiement");
        }
}

// Newest first.
std::vector<BoxLine> linesOf(const Shop& shop, const CashBox& box) {
    std::vector<BoxLine> lines;
    addTrade(shop, box, lines);
    // The starting money of a new budget replaces everything before it, so older moves of the
    // phone box drop out. Moves in other boxes stay, as those boxes do not start again.
    const bool isCountedAnew = shop.budget && box.type == "telephones";
    for (const CashMove& move : shop.cashMoves) {
        if (move.box != box.id || move.isCancelled) continue;
        if (isCountedAnew && move.date.isBefore(shop.budget->since)) continue;
        const QString label = move.isTransfer ? "Transfert" : move.amount < 0 ? "Retrait" : "Ajout";
        // The stored id lets the owner cancel the line; his own reason takes precedence over the
        // usual label.
        lines.push_back({move.id, move.amount, move.date, move.reason.isEmpty() ? label : move.reason,
                         move.isTransfer ? "transfert" : "vous"});
    }
    // The arguments are swapped in the comparison to put the newest first. At equal dates, trade
    // comes before the owner's moves.
    std::stable_sort(lines.begin(), lines.end(),
                     [](const BoxLine& a, const BoxLine& b) { return b.date.isBefore(a.date); });
    return lines;
}

// Walks through the shop's trade at each call, so it reflects a cancellation at once, with nothing
// to update.
Francs balance(const Shop& shop, const CashBox& box) {
    Francs sum = 0;
    for (const BoxLine& line : linesOf(shop, box)) sum += line.amount;
    return sum;
}

Json boxJson(const Shop& shop, const CashBox& box) {
    return {{"id", box.id},
            {"nom", box.name},
            {"type", box.type},
            {"solde", balance(shop, box)},
            {"automatique", box.type != "libre"}};
}

int phonesInStock(const Shop& shop) {
    return int(
        std::count_if(shop.devices.begin(), shop.devices.end(), [](const Device& device) { return device.isHere(); }));
}

// In all open boxes but `except`.
Francs money(const Shop& shop, const QString& except = {}) {
    Francs sum = 0;
    // `except` is compared with the type of a box, not with its name or id.
    for (const CashBox& box : shop.boxes)
        if (!box.isClosed && box.type != except) sum += balance(shop, box);
    return sum;
}

// Without a budget nobody has said that the stock is part of it.
Answer listBoxes(Call& call) {
    const Shop& shop = *call.shop;
    Json boxes = Json::array();
    for (const CashBox& box : shop.boxes)
        if (!box.isClosed) boxes.push_back(boxJson(shop, box));
    return data({{"budget_defini", shop.budget.has_value()},
                 {"coffre", money(shop) + (shop.budget ? shop.stockValue() : 0)},
                 {"valeur_stock", shop.stockValue()},
                 {"telephones_en_stock", phonesInStock(shop)},
                 {"caisses", boxes}});
}

CashBox& openBox(Call& call) {
    CashBox& box = named(call, call.shop->boxes);
    // A closed box remains stored but is answered as if it were gone.
    if (box.isClosed) throw Refusal{404, "Cette caisse est fermée."};
    return box;
}

Answer showBox(Call& call) {
    const CashBox& box = openBox(call);
    Json lines = Json::array();
    for (const BoxLine& line : linesOf(*call.shop, box))
        lines.push_back({{"id", orNull(line.id ? MaybeId{line.id} : std::nullopt)},
                         {"montant", line.amount},
                         {"date", moment(line.date)},
                         {"libelle", line.label},
                         {"origine", line.origin},
                         {"annulable", line.origin != "tolvi"}});
    return data({{"caisse", boxJson(*call.shop, box)}, {"lignes", lines}});
}

Answer showBudget(Call& call) {
    const Shop& shop = *call.shop;
    Json expenses = Json::array();
    // Relies on expenses being added in order of time, so walking backwards gives the newest first
    // without sorting.
    for (auto expense = shop.expenses.rbegin(); expense != shop.expenses.rend(); ++expense)
        if (!expense->isCancelled)
            expenses.push_back({{"id", expense->id},
                                {"motif", expense->reason},
                                {"montant", expense->amount},
                                {"date", moment(expense->date)},
                                {"mode", expense->method}});
    // Stays 0 if the shop has no box for phones.
    Francs available = 0;
    for (const CashBox& box : shop.boxes)
        if (box.type == "telephones") available = balance(shop, box);
    return data({{"defini", shop.budget.has_value()},
                 {"montant_depart", shop.budget ? Json(shop.budget->declared) : Json()},
                 {"disponible", available},
                 {"telephones_en_stock", phonesInStock(shop)},
                 {"depenses", expenses}});
}

// Sales, expenses, settled debts and moves between boxes, newest first.
Answer showHistory(Call& call) {
    const Shop& shop = *call.shop;
    std::vector<std::pair<DateTime, Json>> lines;
    // Returns the new line so that the caller can add fields to it. Use it before the next call,
    // since the list may then move its elements.
    const auto add = [&](const DateTime& date, const QString& label, Francs amount, const QString& type) -> Json& {
        return lines
            .emplace_back(date, Json{{"libelle", label}, {"montant", amount}, {"date", moment(date)}, {"type", type}})
            .second;
    };
    for (const Payment& payment : shop.payments) {
        if (payment.isCancelled) continue;
        const Francs amount = payment.isIncoming ? payment.amount : -payment.amount;
        const Sale* sale = find(shop.sales, payment.sale);
        const Purchase* purchase = find(shop.purchases, payment.purchase);
        const Client* client = find(shop.clients, payment.client);
        // Debt is asked first: a payment that settles the debt of a sale reads "Dette réglée", not
        // "Vente". The type below follows the same order and must keep doing so.
        const QString label = payment.debt ? "Dette réglée"
                              : sale       ? "Vente " + sale->number
                              : purchase   ? "Achat " + purchase->number
                                           : "Paiement";
        Json& line = add(payment.date, label, amount,
                         payment.debt ? "dette"
                         : sale       ? "vente"
                         : purchase   ? "achat"
                                      : "paiement");
        if (!payment.isInBudget) line["hors_budget"] = true;
        if (client) line["detail"] = client->name;
    }
    for (const Expense& expense : shop.expenses)
        if (!expense.isCancelled) add(expense.date, expense.reason, -expense.amount, "depense");
    for (const CashMove& move : shop.cashMoves) {
        // A transfer is stored as two moves; showing just the one that arrives keeps it from
        // appearing twice.
        if (move.isCancelled || (move.isTransfer && move.amount < 0)) continue;
        // The result is used without a test, which holds as long as boxes are closed and not
        // removed from the list.
        const QString name = find(shop.boxes, move.box)->name;
        const QString usual = move.isTransfer ? "Transfert" : move.amount < 0 ? "Retrait" : "Ajout";
        add(move.date, move.reason.isEmpty() ? usual : move.reason, move.amount,
            move.isTransfer ? "transfert" : "caisse")["detail"] = (move.isTransfer ? "Vers " : "") + name;
    }
    std::stable_sort(lines.begin(), lines.end(),
                     [](const auto& a, const auto& b) { return b.first.isBefore(a.first); });
    const Page page = pageOf(call, lines, [](const auto& line) { return line.second; });
    Json told = {{"lignes", page.rows}};
    // On the last page the field is absent, which tells the reader to stop.
    if (page.number < page.last) told["page_suivante"] = page.number + 1;
    return data(told);
}

// --- Writing

Answer setBudget(Call& call) {
    Shop& shop = *call.shop;
    Form form{call};
    const Francs declared = form.amount("montant", 0);
    form.finish();
    // The first date survives later budgets, so the margin box does not lose what it gathered.
    const DateTime first = shop.budget ? shop.budget->first : now();
    // The money elsewhere is counted before the new budget replaces the old one, and without the
    // phone box, whose starting money is to be derived from it. Right afterwards, stock and open
    // boxes together make up the declared amount.
    shop.budget = Budget{declared, shop.stockValue() + money(shop, "telephones"), now(), first};
    return done("Budget enregistré.");
}

Answer createExpense(Call& call) {
    Form form{call};
    const Expense expense{.id = call.shop->newId(),
                          .amount = form.amount("montant"),
                          .reason = form.requiredText("motif", 120),
                          .method = form.choice("mode", paymentMethods),
                          .date = now()};
    form.finish();
    call.shop->expenses.push_back(expense);
    return created("Dépense enregistrée.", {{"id", expense.id}});
}

Answer cancelExpense(Call& call) {
    Expense& expense = named(call, call.shop->expenses);
    if (expense.isCancelled) throw Refusal{422, "Cette dépense est déjà annulée."};
    // The expense keeps its place in the list; the sums skip it, so its amount returns to the
    // phone box if it counted there.
    expense.isCancelled = true;
    return done("Dépense annulée.");
}

// `renamed` is the id of the box being renamed, which may keep its own name, or 0 for a new box.
// Names of closed boxes are free again. As it calls finish(), callers must read their other fields
// before it.
QString boxName(Form& form, const Shop& shop, Id renamed) {
    const QString name = form.requiredText("nom", 60);
    for (const CashBox& box : shop.boxes)
        if (!box.isClosed && box.id != renamed && box.name == name)
            form.refuse("nom", "Une autre caisse porte déjà ce nom.");
    form.finish();
    return name;
}

Answer createBox(Call& call) {
    Shop& shop = *call.shop;
    Form form{call};
    // Read before boxName, which finishes the form.
    const Francs amount = form.amount("montant", 0);
    const CashBox box{shop.newId(), boxName(form, shop, 0), "libre"};
    shop.boxes.push_back(box);
    // The starting money is an ordinary move, as balances come from lines alone; an amount of 0
    // leaves no line. It must be added before boxJson works out the balance.
    if (amount > 0) shop.cashMoves.push_back({shop.newId(), box.id, amount, now(), "Argent de départ"});
    return created("Caisse créée.", boxJson(shop, box));
}

Answer renameBox(Call& call) {
    CashBox& box = openBox(call);
    Form form{call};
    box.name = boxName(form, *call.shop, box.id);
    return data(boxJson(*call.shop, box));
}

Answer closeBox(Call& call) {
    CashBox& box = openBox(call);
    // The two boxes that fill from trade must stay open, since trade keeps adding to them.
    if (box.type != "libre") throw Refusal{422, "Cette caisse ne se ferme pas."};
    // A negative balance prevents closing too. Without this rule, money would vanish from the
    // total, which skips closed boxes.
    if (balance(*call.shop, box) != 0) throw Refusal{422, "Il reste de l’argent dans cette caisse."};
    box.isClosed = true;
    return done("Caisse fermée.");
}

void refuseMoreThanThere(Form& form, const Shop& shop, const CashBox& box, Francs amount) {
    // Taking out the exact balance is allowed: with 5000 in the box, 5000 passes and 5001 does
    // not. The refusal takes effect at the caller's finish().
    const Francs there = balance(shop, box);
    if (amount > there) form.refuse("montant", QString("Il n’y a que %1 F dans cette caisse.").arg(there));
}

Answer moveMoney(Call& call) {
    Shop& shop = *call.shop;
    const CashBox& box = openBox(call);
    Form form{call};
    const bool isIn = form.choice("sens", {"entree", "sortie"}) == "entree";
    const Francs amount = form.amount("montant");
    const QString reason = form.text("motif", 120);
    if (!isIn) refuseMoreThanThere(form, shop, box, amount);
    form.finish();
    // The sign holds the direction: 2000 taken out is stored as -2000.
    shop.cashMoves.push_back({shop.newId(), box.id, isIn ? amount : -amount, now(), reason});
    return done(isIn ? "Argent ajouté." : "Argent retiré.");
}

Answer transferMoney(Call& call) {
    Shop& shop = *call.shop;
    Form form{call};
    // Either may be null until finish() has passed, so the checks in between test the pointer
    // first. Refusals are gathered, so both boxes can be reported at once.
    const CashBox *from = find(shop.boxes, form.id("de")), *to = find(shop.boxes, form.id("vers"));
    const Francs amount = form.amount("montant");
    const QString reason = form.text("motif", 120);
    if (!from || from->isClosed) form.refuse("de", "Cette caisse n’existe pas.");
    if (!to || to->isClosed || to == from) form.refuse("vers", "Choisissez une autre caisse.");
    if (from) refuseMoreThanThere(form, shop, *from, amount);
    form.finish();
    // Both ids are taken in a row, outgoing first, because cancelMove finds the other half by
    // adding or subtracting one. Nothing may take an id between them.
    const Id out = shop.newId(), in = shop.newId();
    shop.cashMoves.push_back({out, from->id, -amount, now(), reason, true});
    shop.cashMoves.push_back({in, to->id, amount, now(), reason, true});
    return done("Transfert fait.");
}

Answer cancelMove(Call& call) {
    Shop& shop = *call.shop;
    CashMove& move = named(call, shop.cashMoves);
    if (move.isCancelled) throw Refusal{422, "Ce mouvement est déjà annulé."};
    // Both halves go together, whichever was named: for outgoing move 41 the partner is 42, and
    // for 42 it is 41. Cancelling one alone would create or destroy money.
    if (move.isTransfer) find(shop.cashMoves, move.amount < 0 ? move.id + 1 : move.id - 1)->isCancelled = true;
    move.isCancelled = true;
    return done("Mouvement annulé.");
}

}  // namespace

// Each route asks for a member and names "caisse". The handlers use call.shop without a test, so
// the access chosen here has to guarantee a shop.
const Routes cashRoutes{
    {"GET /caisses", listBoxes, Access::Member, "caisse"},
    {"POST /caisses", createBox, Access::Member, "caisse"},
    {"POST /caisses/transfert", transferMoney, Access::Member, "caisse"},
    {"POST /caisses/mouvements/:id/annuler", cancelMove, Access::Member, "caisse"},
    {"GET /caisses/:id", showBox, Access::Member, "caisse"},
    {"PUT /caisses/:id", renameBox, Access::Member, "caisse"},
    {"DELETE /caisses/:id", closeBox, Access::Member, "caisse"},
    {"POST /caisses/:id/mouvements", moveMoney, Access::Member, "caisse"},
    {"GET /budget", showBudget, Access::Member, "caisse"},
    {"PUT /budget", setBudget, Access::Member, "caisse"},
    {"POST /budget/depenses", createExpense, Access::Member, "caisse"},
    {"POST /budget/depenses/:id/annuler", cancelExpense, Access::Member, "caisse"},
    {"GET /budget/historique", showHistory, Access::Member, "caisse"},
};

}  // namespace server
