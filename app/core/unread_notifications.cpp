#include "app/core/unread_notifications.h"

#include "app/core/api_client.h"
#include "app/records/value.h"

const Loader<qint64> unreadNotificationsProvider{[](Ref ref) -> Task<qint64> {
    const ApiClient client = ref.watch(apiClientProvider);
    const Json answer = co_await client.getJson("/notifications", {{"par_page", 1}});
    const auto count = looseWholeNumber(jsonAt(jsonAt(answer, "data"), "non_lues"));
    if (!count) throw JsonFailure{"the number of unread notifications is missing"};  // the last one holds
    co_return qint64{*count};
}};
