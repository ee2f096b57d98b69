#pragma once

#include "app/kit/form.h"
#include "app/kit/payment_methods.h"
#include "app/records/parties.h"

// Money that settles a debt or a sale, wholly or in part. Both dialogs close with true once it is saved; `save` fails
// with the service's refusals, which show under their fields.

QString detailsOf(const DetteModel& debt);  // what tells it from another one of the same name

struct DebtSettlementDialog {
    DetteModel debt;
    std::function<Task<void>(SettlementRequest request)> save;
    View build(Context& context) const;
};

// For the rest that a client still owes on a sale.
struct CollectPaymentDialog {
    qint64 due = 0, total = 0;
    std::function<Task<void>(SettlementRequest request)> save;
    bool isCancelled = false;  // by somebody else, while it is open
    View build(Context& context) const;
};

// --- its parts

struct PaymentMethodPicker {
    QString label = "Mode de paiement";
    FormChoice<ModePaiement> method;
    View build(Context& context) const;
};
