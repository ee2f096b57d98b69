#pragma once

#include "app/core/lost_writes.h"
#include "app/kit/payment_methods.h"

// A payment on a debt or a sale, recorded once. Such payments may have no identifiers, but what was paid on it in all
// only grows, as identifiers do.
struct PaidSoFar {
    qint64 id = 0;                     // the sum
    QString latest = {};               // what the user knows the last payment by
    std::optional<QString> mode = {};  // how that was paid, where it is told
};
struct Settlement {
    QString place;
    SettlementRequest payment;
    qint64 paidBefore;                                  // as the user saw it
    std::function<Task<PaidSoFar>()> paidSoFar;         // read with ApiClient::getFresh
    std::function<Task<void>(qint64 paidBefore)> send;  // as the user knows it by then
};
Task<void> settleOnce(Providers providers, Settlement settlement);
