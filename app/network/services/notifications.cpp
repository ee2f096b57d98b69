#include "app/network/services/notifications.h"

#include "app/core/paged_list.h"
#include "app/core/unread_notifications.h"

namespace {

Inbox inboxIn(const Json& data) {
    const Json& list = jsonAt(data, "notifications");
    return {.notifications = recordsIn<NotificationRecord>(list.is_object() ? jsonAt(list, "data") : list),
            .unread = looseWholeNumber(jsonAt(data, "non_lues")).value_or(0)};
}

}  // namespace

const Loader<Inbox> inboxProvider{[](Ref ref) -> Task<Inbox> {
    const ApiClient client = ref.watch(apiClientProvider);
    const Inbox inbox = inboxIn(jsonAt(co_await client.getJson("/notifications"), "data"));
    if (ref.isCurrent()) ref.setData(unreadNotificationsProvider, inbox.unread);
    co_return inbox;
}};

namespace {

// Shows the change at once, whether or not the notifications can be loaded again.
void showChangedInbox(const Providers& providers, const std::function<void(Inbox& inbox)>& change) {
    showChange(providers, inboxProvider, {}, [&](Inbox& inbox) {
        change(inbox);
        providers.setData(unreadNotificationsProvider, inbox.unread);
    });
}

// A request without an answer is sent once more, which does no harm.
Task<void> tell(Providers providers, QString path) {
    const ApiClient client = ApiClient{providers}.aside();
    try {
        co_await client.post(path);
        co_return;
    } catch (const ApiException& failure) {
        if (!failure.isInDoubt()) throw;
    }
    co_await client.post(path);
}

}  // namespace

Task<void> markAllNotificationsRead(Providers providers) {
    co_await tell(providers, "/notifications/tout-lu");
    showChangedInbox(providers, [](Inbox& inbox) {
        for (NotificationRecord& each : inbox.notifications) each.estLue = true;
        inbox.unread = 0;
    });
}

Task<void> markNotificationRead(Providers providers, NotificationRecord notification) {
    if (notification.estLue) co_return;
    try {
        co_await tell(providers, QString{"/notifications/%1/lue"}.arg(notification.id));
    } catch (...) {
        co_return;  // the next count tells whether it was marked
    }
    showChangedInbox(providers, [id = notification.id](Inbox& inbox) {
        const auto read = std::ranges::find(inbox.notifications, id, &NotificationRecord::id);
        if (read == inbox.notifications.end() || std::exchange(read->estLue, true)) return;
        inbox.unread = std::max(inbox.unread - 1, 0LL);
    });
}
