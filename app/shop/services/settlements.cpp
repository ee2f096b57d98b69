#include "app/shop/services/settlements.h"

namespace {

Task<std::vector<PaidSoFar>> read(Settlement settlement) { co_return std::vector{co_await settlement.paidSoFar()}; }

Task<PaidSoFar> send(Settlement settlement, std::shared_ptr<const qint64> paidBefore) {
    co_await settlement.send(*paidBefore);
    co_return PaidSoFar{};
}

}  // namespace

Task<void> settleOnce(Providers providers, Settlement settlement) {
    const auto paidBefore = std::make_shared<qint64>(settlement.paidBefore);
    const auto likeness = [=, payment = settlement.payment](const PaidSoFar& found) {
        const QString mode = codeOf(payment.method);
        if (found.id != *paidBefore + payment.amount) return Likeness::Some;
        // A colleague may have collected the same amount.
        return found.mode.value_or(mode) == mode ? Likeness::Twin : Likeness::None;
    };
    const auto text = [=](const PaidSoFar& found) {
        *paidBefore = found.id;  // the user who is asked about this payment knows it from then on
        return found.latest;
    };
    co_await recordOnce<PaidSoFar>(providers, {.path = settlement.place,
                                               .likeness = likeness,
                                               .text = text,
                                               .begun = settlement.payment.begun,
                                               .send = [=] { return send(settlement, paidBefore); },
                                               .latest = [=] { return read(settlement); }});
}
