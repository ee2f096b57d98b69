/*
 * Masks an amount behind a fixed number of dots, so its length reveals nothing.
 */
#include "app/kit/hidden_amounts.h"

#include "app/core/paged_list.h"
#include "app/kit/currency.h"

const Provider<bool> hideAmountsProvider{nothingChosen<bool>};

QString maskedMoney(std::optional<double> amount, bool isHidden) {
    return isHidden ? QString{"•••••• "} + currencySign : formatMoney(amount);
}
