#pragma once

#include "app/kit/text_format.h"
#include "engine/providers.h"

// While somebody looks over the owner's shoulder, these hide their amounts, all at once: the whole budget, its cash
// boxes, its history and the shop's figures beside it. Expenses are shown, since people work with them.

extern const Provider<bool> hideAmountsProvider;
QString maskedMoney(std::optional<double> amount, bool isHidden);  // •••••• F
