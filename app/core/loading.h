#pragma once

#include "app/core/api_client.h"
#include "app/core/offline_cache.h"
#include "app/core/session_store.h"

// When loaders ask the service again, other than by `watchShopData`.

// For loaders of stock: they load again after every write that moves goods.
ApiClient watchGoods(Ref& ref);
extern const Provider<int> goodsRevisionProvider, hourProvider;

// The present day. Loaders whose question holds "today" watch it, and at midnight every page is built again.
extern const Provider<QDate> todayProvider;

// For data that hardly changes: it is loaded again once an hour, which `hourProvider` counts, and with another session.
// It tells nothing of how old a page is.
//     const Loader<Tips> tipsProvider{[](Ref ref) { return loadHourly<Tips>(ref, "/astuces"); }};
template <class T>
Task<T> loadHourly(Ref ref, QString path) {
    ref.watch(sessionRevisionProvider);
    ref.watch(hourProvider);
    try {
        const Json answer = co_await ApiClient{ref}.outsideShopData().getJson(path);
        if (ref.read(offlineStateProvider).isOffline) ref.watch(apiClientProvider);  // the line may bring another one
        if constexpr (std::same_as<T, Json>)
            co_return jsonAt(answer, "data");
        else
            co_return dataIn<T>(answer);
    } catch (...) {
        ref.watch(apiClientProvider);  // a failure is tried again like any other
        throw;
    }
}
