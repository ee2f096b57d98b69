/*
 * Derives amounts, rests, debt states and stock figures from the recorded facts, without changing
 * a record. Line sums give the totals of sales and purchases; the payments that name a record are
 * summed and taken off its amount to give its rest. Debt states, lateness, open balances and what
 * a client owes all build on that rest.
 */
#include "tests/service/shop.h"

#include <cmath>

#include "engine/clock.h"

namespace server {

namespace {

// Of all of a kind that are not cancelled and `concern` the question.
template <class Record, class Concerns>
Francs sumOf(const std::vector<Record>& records, Concerns concerns) {
    // Cancelled payments are dropped here, so no paid() needs a test of its own for them.
    Francs sum = 0;
    for (const Record& record : records)
        if (!record.isCancelled && concerns(record)) sum += record.amount;
    return sum;
}

}  // namespace

Francs Sale::subtotal() const {
    Francs sum = 0;
    for (const SaleLine& line : lines) sum += line.quantity * line.price;
    return sum;
}

// Tax falls on what remains after the discount and is rounded to a whole franc: a subtotal of 1000
// less 100 at 18 percent gives 162.
Francs Sale::tax() const { return std::llround(double(subtotal() - discount) * taxRate / 100); }

Francs Sale::total() const { return subtotal() - discount + tax(); }

Francs Sale::cost() const {
    Francs sum = 0;
    for (const SaleLine& line : lines) sum += line.quantity * line.cost;
    return sum;
}

Francs Sale::margin() const { return subtotal() - discount - cost(); }

Francs Sale::totalOf(const SaleLine& line) const {
    const Francs full = line.quantity * line.price;
    // The discount is shared by weight and each line is rounded alone, so the lines may not add up
    // exactly: three lines of 100 with a discount of 100 give 67 each, 201 in all. Without a
    // discount nothing is divided, so a subtotal of 0 is no problem then.
    return discount > 0 ? full - std::llround(double(discount) * double(full) / double(subtotal())) : full;
}

Francs Order::total() const {
    Francs sum = 0;
    for (const OrderLine& line : lines) sum += line.quantity * line.price;
    return sum;
}

Francs Purchase::total() const {
    Francs sum = 0;
    for (const PurchaseLine& line : lines) sum += line.quantity * line.price;
    return sum;
}

Francs Shop::paid(const Sale& sale) const {
    return sumOf(payments, [&](const Payment& payment) { return payment.sale == sale.id; });
}

Francs Shop::paid(const Purchase& purchase) const {
    return sumOf(payments, [&](const Payment& payment) { return payment.purchase == purchase.id; });
}

Francs Shop::paid(const Debt& debt) const {
    return sumOf(payments, [&](const Payment& payment) { return payment.debt == debt.id; });
}

Francs Shop::rest(const Sale& sale) const { return sale.isCancelled ? 0 : sale.total() - sale.exchanged - paid(sale); }

Francs Shop::rest(const Purchase& purchase) const {
    if (purchase.state == "annule") return 0;
    Francs rest = purchase.total() - paid(purchase);
    // Worked out from paid(), as rest() of a cancelled debt is 0. With 500 bought, 200 paid and an
    // untouched debt of 300 cancelled, the purchase has a rest of 0.
    for (const Debt& debt : debts)
        if (debt.purchase == purchase.id && debt.isCancelled) rest -= debt.amount - paid(debt);  // nobody asks for it
    return rest;
}

Francs Shop::rest(const Debt& debt) const { return debt.isCancelled ? 0 : debt.amount - paid(debt); }

// A debt due today is not late yet, and one without a due date never is.
bool Shop::isLate(const Debt& debt) const { return debt.due && *debt.due < now().date() && isOpen(debt); }

QString Shop::state(const Debt& debt) const {
    if (debt.isCancelled) return "annulee";
    if (rest(debt) <= 0) return "soldee";
    return paid(debt) > 0 ? "partielle" : "impayee";
}

Balance Shop::openDebts(bool owedToShop) const {
    Balance balance;
    for (const Debt& debt : debts) {
        if (debt.isOwedToShop != owedToShop || !isOpen(debt)) continue;
        balance.amount += rest(debt);
        ++balance.count;
    }
    return balance;
}

Francs Shop::bought(const Client& client) const {
    Francs sum = 0;
    for (const Sale& sale : sales)
        if (sale.client == client.id && !sale.isCancelled) sum += sale.total();
    return sum;
}

Francs Shop::owed(const Client& client) const {
    Francs sum = 0;
    // Cancelled debts need no test, as their rest is 0.
    for (const Debt& debt : debts)
        if (debt.isOwedToShop && debt.client == client.id) sum += rest(debt);
    return sum;
}

int Shop::quantity(const StockItem& item) const {
    return item.pieces + int(std::count_if(devices.begin(), devices.end(), [&](const Device& device) {
               return device.product == item.product && device.depot == item.depot && device.isHere();
           }));
}

bool Shop::isLow(const StockItem& item) const { return item.threshold > 0 && quantity(item) <= item.threshold; }

int Shop::reserved(const StockItem& item) const {
    return int(std::count_if(devices.begin(), devices.end(), [&](const Device& device) {
        return device.product == item.product && device.depot == item.depot && device.state == "reserve";
    }));
}

Francs Shop::averageCost(const StockItem& item) const {
    Francs sum = 0;
    int count = 0;
    for (const Device& device : devices) {
        if (device.product != item.product || device.depot != item.depot || !device.isHere()) continue;
        sum += device.cost;
        ++count;
    }
    // Without devices here the product's own cost stands in, so the product must exist. The
    // division drops fractions: costs of 100 and 101 average 100.
    return count > 0 ? sum / count : find(products, item.product)->cost;
}

Francs Shop::stockValue() const {
    Francs sum = 0;
    for (const StockItem& item : stock) sum += quantity(item) * averageCost(item);
    return sum;
}

}  // namespace server
