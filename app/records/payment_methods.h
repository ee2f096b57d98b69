#pragma once

#include "app/records/enumerations.h"

// How money changes hands: the code that the service knows, and the name that the user does.
QString codeOf(ModePaiement method);                // orange_money
QString labelOf(ModePaiement method);               // Orange Money
ModePaiement paymentMethodOf(const QString& code);  // especes when it is unknown
