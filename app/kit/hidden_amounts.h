#pragma once

#include "app/kit/text_format.h"
#include "engine/providers.h"

// While somebody looks over the owner's shoulder: what the shop has, what came in and went out and what that sums up to
// is hidden everywhere at once. Single sales, debts and prices stay, for they are worked with.

extern const Provider<bool> hideAmountsProvider;
QString maskedMoney(std::optional<double> amount, bool isHidden);  // •••••• F

// Watches whether they are hidden, for whoever writes several.
template <class Watcher>
auto moneyFor(Watcher& watcher) {
    return [isHidden = watcher.watch(hideAmountsProvider)](std::optional<double> amount) {
        return maskedMoney(amount, isHidden);
    };
}
