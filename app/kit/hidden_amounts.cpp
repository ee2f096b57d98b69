#include "app/kit/hidden_amounts.h"

const Provider<bool> hideAmountsProvider{[](Ref&) { return false; }};

QString maskedMoney(std::optional<double> amount, bool isHidden) { return isHidden ? "•••••• F" : formatMoney(amount); }
