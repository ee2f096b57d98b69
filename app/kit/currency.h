#pragma once

#include <QString>

// The shops' currency, the CFA franc.
inline constexpr auto currencySign = "F", currencyName = "FCFA";

inline QString inCurrency(const QString& label) { return label + " (" + currencyName + ")"; }  // Montant (FCFA)
