#include "tests/service/shop.h"

#include <cmath>

#include "engine/clock.h"

namespace server {

namespace {

template <class Concerns>
Francs sumOfPayments(const std::vector<Payment>& payments, Concerns concerns) {
    Francs sum = 0;
    for (const Payment& payment : payments)
        if (!payment.isCancelled && concerns(payment)) sum += payment.amount;
    return sum;
}

}  // namespace

Francs Sale::subtotal() const {
    Francs sum = 0;
    for (const SaleLine& line : lines) sum += line.quantity * line.price;
    return sum;
}

Francs Sale::tax() const { return std::llround(double(subtotal() - discount) * taxRate / 100); }

Francs Sale::total() const { return subtotal() - discount + tax(); }

Francs Sale::cost() const {
    Francs sum = 0;
    for (const SaleLine& line : lines) sum += line.quantity * line.cost;
    return sum;
}

Francs Sale::margin() const { return subtotal() - discount - cost(); }

Francs Shop::paid(const Sale& sale) const {
    return sumOfPayments(payments, [&](const Payment& payment) { return payment.sale == sale.id; });
}

Francs Shop::paid(const Debt& debt) const {
    return sumOfPayments(payments, [&](const Payment& payment) { return payment.debt == debt.id; });
}

Francs Shop::rest(const Sale& sale) const { return sale.isCancelled ? 0 : sale.total() - paid(sale); }

Francs Shop::rest(const Debt& debt) const { return debt.isCancelled ? 0 : debt.amount - paid(debt); }

bool Shop::isLate(const Debt& debt) const { return debt.due && *debt.due < now().date() && isOpen(debt); }

QString Shop::state(const Debt& debt) const {
    if (debt.isCancelled) return "annulee";
    if (rest(debt) <= 0) return "soldee";
    return paid(debt) > 0 ? "partielle" : "impayee";
}

DebtBalance Shop::balance(bool owedToShop) const {
    DebtBalance balance;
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
    for (const Debt& debt : debts)
        if (debt.isOwedToShop && debt.client == client.id) sum += rest(debt);
    return sum;
}

}  // namespace server
