#pragma once

#include "app/kit/text_format.h"
#include "engine/providers.h"

// While somebody looks over the owner's shoulder: what there is, and what moved, is hidden on all screens at once.

extern const Provider<bool> hideAmountsProvider;
QString maskedMoney(std::optional<double> amount, bool isHidden);  // •••••• F

// Watches whether they are hidden, for whoever writes several.
template <class Watcher>
auto moneyFor(Watcher& watcher) {
    return [isHidden = watcher.watch(hideAmountsProvider)](std::optional<double> amount) {
        return maskedMoney(amount, isHidden);
    };
}
