#include "tests/service/route.h"
#include "tests/service/wire.h"

// The cash boxes, the budget, and the history of the shop's money.
namespace server {

namespace {

// A line of a box. "origine" says who wrote it: the service, a transfer or the owner.
struct BoxLine {
    Id id;
    Francs amount;
    DateTime date;
    QString label, origin;
};

// What the two boxes that fill by themselves owe to trade since the budget began.
void addTrade(const Shop& shop, const CashBox& box, std::vector<BoxLine>& lines) {
    if (!shop.budget || box.type == "libre") return;
    const auto add = [&](const DateTime& date, Francs amount, const QString& label) {
        if (amount != 0 && !date.isBefore(shop.budget->since)) lines.push_back({0, amount, date, label, "tolvi"});
    };
    const bool isForPhones = box.type == "telephones";
    if (isForPhones) add(shop.budget->since, shop.budget->declared - shop.budget->stockValue, "Argent de départ");
    for (const Sale& sale : shop.sales) {
        if (sale.isCancelled) continue;
        if (isForPhones)
            add(sale.date, sale.cost(), "Prix d'achat de la vente " + sale.number);
        else if (shop.rest(sale) == 0)
            add(sale.date, sale.margin(), "Marge de la vente " + sale.number);
    }
    if (!isForPhones) return;
    for (const Purchase& purchase : shop.purchases)
        if (purchase.state == "valide") add(purchase.date, -shop.paid(purchase), "Achat " + purchase.number);
    for (const Expense& expense : shop.expenses)
        if (!expense.isCancelled) add(expense.date, -expense.amount, expense.reason);
}

// Newest first.
std::vector<BoxLine> linesOf(const Shop& shop, const CashBox& box) {
    std::vector<BoxLine> lines;
    addTrade(shop, box, lines);
    for (const CashMove& move : shop.cashMoves) {
        if (move.box != box.id || move.isCancelled) continue;
        const QString label = move.isTransfer ? "Transfert" : move.amount < 0 ? "Retrait" : "Ajout";
        lines.push_back({move.id, move.amount, move.date, move.reason.isEmpty() ? label : move.reason,
                         move.isTransfer ? "transfert" : "vous"});
    }
    std::stable_sort(lines.begin(), lines.end(),
                     [](const BoxLine& a, const BoxLine& b) { return b.date.isBefore(a.date); });
    return lines;
}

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

Answer listBoxes(Call& call) {
    const Shop& shop = *call.shop;
    Json boxes = Json::array();
    Francs cash = 0;
    for (const CashBox& box : shop.boxes) {
        boxes.push_back(boxJson(shop, box));
        cash += boxes.back()["solde"].get<Francs>();
    }
    return data({{"budget_defini", shop.budget.has_value()},
                 {"coffre", cash + shop.stockValue()},
                 {"valeur_stock", shop.stockValue()},
                 {"telephones_en_stock", phonesInStock(shop)},
                 {"caisses", boxes}});
}

Answer showBox(Call& call) {
    const CashBox& box = named(call, call.shop->boxes);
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
    for (auto expense = shop.expenses.rbegin(); expense != shop.expenses.rend(); ++expense)
        if (!expense->isCancelled)
            expenses.push_back({{"id", expense->id},
                                {"motif", expense->reason},
                                {"montant", expense->amount},
                                {"date", moment(expense->date)},
                                {"mode", expense->method}});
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
        if (move.isCancelled || (move.isTransfer && move.amount < 0)) continue;
        const QString name = find(shop.boxes, move.box)->name;
        add(move.date, move.isTransfer ? "Transfert vers " + name : name, move.amount,
            move.isTransfer ? "transfert" : "caisse");
    }
    std::stable_sort(lines.begin(), lines.end(),
                     [](const auto& a, const auto& b) { return b.first.isBefore(a.first); });
    const Page page = pageOf(call, lines, [](const auto& line) { return line.second; });
    Json told = {{"lignes", page.rows}};
    if (page.number < page.last) told["page_suivante"] = page.number + 1;
    return data(told);
}

}  // namespace

const Routes cashRoutes{
    {"GET /caisses", listBoxes, Access::Member, "caisse"},
    {"GET /caisses/:id", showBox, Access::Member, "caisse"},
    {"GET /budget", showBudget, Access::Member, "caisse"},
    {"GET /budget/historique", showHistory, Access::Member, "caisse"},
};

}  // namespace server
