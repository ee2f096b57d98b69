#pragma once

#include <QDate>

#include "app/records/enumerations.h"
#include "engine/date_time.h"

// How money changes hands: the code that the service knows, and the name that the user does.
QString codeOf(ModePaiement method);                // orange_money
QString labelOf(ModePaiement method);               // Orange Money
ModePaiement paymentMethodOf(const QString& code);  // especes when it is unknown

// A payment on a debt or a sale, as the user enters it.
struct SettlementRequest {
    qint64 amount = 0;
    ModePaiement method = ModePaiement::especes;
    QDate date;
    std::optional<bool> isInBudget;  // asked only for a debt noted by hand
    std::optional<DateTime> begun;   // when the form was opened
};
