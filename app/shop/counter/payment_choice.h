#pragma once

#include "app/kit/payment_methods.h"
#include "engine/tasks.h"

class Context;

// How the client pays, and how much of what is due. Nothing when the sale isn't cashed in.
struct PaymentChoice {
    ModePaiement method = ModePaiement::especes;
    qint64 amount = 0;
    bool operator==(const PaymentChoice&) const = default;
};
// It begins with what was chosen `before`: the sale may have failed since.
Task<std::optional<PaymentChoice>> openPaymentSheet(Context from, qint64 due, bool hasClient, PaymentChoice before);
