/*
 * Decides which of two ways of working holds and takes the user to where it starts. The session is
 * asked first, then the user's choice, then the active shop.
 */
#include "app/core/counter_view.h"

#include "app/core/destinations.h"
#include "app/core/navigation.h"
#include "app/core/startup_values.h"

// A shop that has always worked at the counter.
constexpr qint64 counterShop = 32;

const Provider<bool> counterViewProvider{[](Ref& ref) {
    const auto& session = ref.watch(sessionProvider).session;
    if (!session || session->utilisateur.isAdministrator()) return false;
    // A choice of false counts too, so shop 32 can leave the counter view.
    if (const auto choice = ref.watch(counterViewChoiceProvider)) return *choice;
    return ref.watch(currentShopProvider) == counterShop;
}};

void switchWorkingView(const Providers& providers) {
    // Read before the choice changes the provider's answer.
    const bool isCounterView = !providers.read(counterViewProvider);
    setCounterViewChoice(providers, isCounterView);
    goOrPush(providers, isCounterView ? counterPath : dashboardPath);
}

bool openCounterIfCounterView(const Providers& providers) {
    if (!providers.read(isWideWindowProvider) || !providers.read(counterViewProvider)) return false;
    goOrPush(providers, counterPath);
    return true;
}
