/*
 * Loads the user's shops through the hourly loader, picks one of them, and derives its id from
 * that choice.
 */
#include "app/core/my_shops.h"

#include "app/core/loading.h"
#include "app/core/startup_values.h"

using Shops = std::vector<BoutiqueModel>;

const Loader<Shops> myShopsProvider{[](Ref ref) { return loadHourly<Shops>(ref, "/boutiques/miennes"); }};

const Loader<std::optional<BoutiqueModel>> myShopProvider{[](Ref ref) -> Task<std::optional<BoutiqueModel>> {
    const auto active = ref.watch(activeSpaceIdProvider);
    const Shops shops = co_await ref.watchLoaded(myShopsProvider);
    // With no active space 0 is sought; when no shop has the id, the first one is taken, or none
    // from an empty list.
    const auto workedIn = std::ranges::find(shops, active.value_or(0), &BoutiqueModel::id);
    if (workedIn != shops.end()) co_return *workedIn;
    co_return shops.empty() ? std::nullopt : std::optional{shops.front()};
}};

const Provider<std::optional<qint64>> myShopIdProvider{[](Ref& ref) -> std::optional<qint64> {
    const auto& shop = ref.watch(myShopProvider);
    return shop.hasData() && *shop ? std::optional{(*shop)->id} : std::nullopt;
}};
