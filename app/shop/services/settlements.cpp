#include "app/shop/services/settlements.h"

namespace {

Task<std::vector<PaidSoFar>> read(Settlement settlement) { co_return std::vector{co_await settlement.paidSoFar()}; }

Task<PaidSoFar> send(Settlement settlement) {
    co_await settlement.send();
    co_return PaidSoFar{};
}

}  // namespace

Task<void> settleOnce(Providers providers, Settlement settlement) {
    const auto likeness = [sum = settlement.paidBefore + settlement.payment.amount](const PaidSoFar& found) {
        return found.id == sum ? Likeness::Full : Likeness::Some;
    };
    co_await recordOnce<PaidSoFar>(providers, {.path = settlement.place,
                                               .likeness = likeness,
                                               .text = [](const PaidSoFar& found) { return found.latest; },
                                               .begun = settlement.payment.begun,
                                               .send = [=] { return send(settlement); },
                                               .latest = [=] { return read(settlement); }});
}
