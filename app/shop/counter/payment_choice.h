#pragma once

#include "app/kit/payment_methods.h"
#include "engine/views/view.h"

// How the client pays, and how much if it isn't all that is due.
struct PaymentChoice {
    ModePaiement method = ModePaiement::especes;
    std::optional<qint64> part = {};
    bool operator==(const PaymentChoice&) const = default;
};

// Nothing when the sale isn't cashed in. What was chosen stays in `last`, from where the next attempt goes on: a client
// may have to be named first, or the sale fails.
Task<std::optional<PaymentChoice>> openPaymentSheet(Context from, qint64 due, bool hasClient,
                                                    std::shared_ptr<PaymentChoice> last);
