#include "app/core/unread_notifications.h"

#include "app/core/api_client.h"
#include "app/core/session_store.h"

const Loader<qint64> unreadNotificationsProvider{[](Ref ref) -> Task<qint64> {
    ref.watch(sessionRevisionProvider);  // whoever shows the count has it made again at its own pace
    const Json answer = co_await ApiClient{ref}.outsideShopData().getJson("/notifications", {{"par_page", 1}});
    const auto count = looseWholeNumber(jsonAt(jsonAt(answer, "data"), "non_lues"));
    if (!count) throw JsonFailure{"the number of unread notifications is missing"};  // the last one holds
    co_return *count;
}};
