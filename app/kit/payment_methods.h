#pragma once

#include <QColor>
#include <QDate>

#include "app/records/enumerations.h"
#include "engine/date_time.h"

struct AccentPalette;

// The means of payment. All facts of one stand in one line of the source file.
QString codeOf(ModePaiement method);   // orange_money, as the service has it
QString labelOf(ModePaiement method);  // Orange Money
QString iconOf(ModePaiement method);
QString kindOf(ModePaiement method);  // Mobile Money
QColor colorOf(ModePaiement method, const AccentPalette& accents);
ModePaiement paymentMethodOf(const QString& code);  // especes when it is unknown
QString paymentLabel(const QString& code);          // also for those that only the service takes, such as cards

// A payment on a debt or a sale, as the user enters it.
struct SettlementRequest {
    qint64 amount = 0;
    ModePaiement method = ModePaiement::especes;
    QDate date;
    std::optional<bool> isInBudget;  // asked only for a debt noted by hand
    std::optional<DateTime> begun;   // when the form was opened
};
