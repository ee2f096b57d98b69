#include "app/kit/hidden_amounts.h"
#include "app/kit/currency.h"

const Provider<bool> hideAmountsProvider{[](Ref&) { return false; }};

QString maskedMoney(std::optional<double> amount, bool isHidden) {
    return isHidden ? QString{"•••••• "} + currencySign : formatMoney(amount);
}
