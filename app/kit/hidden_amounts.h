#pragma once

#include "app/kit/text_format.h"
#include "engine/providers.h"

// While somebody looks over the owner's shoulder, these hide their amounts, all at once: the dashboard, the budget with
// its cash boxes and its history, and the tiles that sum up a period. Lists, charts and reports show theirs, since
// people open them to work with these amounts.

extern const Provider<bool> hideAmountsProvider;
QString maskedMoney(std::optional<double> amount, bool isHidden);  // •••••• F

// Watches whether they are hidden, for whoever writes several.
template <class Watcher>
auto moneyFor(Watcher& watcher) {
    return [isHidden = watcher.watch(hideAmountsProvider)](std::optional<double> amount) {
        return maskedMoney(amount, isHidden);
    };
}
