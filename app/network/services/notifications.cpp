#include "app/network/services/notifications.h"

#include "app/core/paged_list.h"
#include "app/core/unread_notifications.h"

namespace {

Task<Inbox> fetchInbox(Providers providers, NoKey, qint64 page) {
    const Json query = page > 1 ? Json{{"page", page}} : Json::object();
    const Json answer = co_await ApiClient{providers}.getJson("/notifications", query);
    const Json& data = jsonAt(answer, "data");
    co_return Inbox{longListIn<NotificationRecord>(jsonAt(data, "notifications")),
                    looseWholeNumber(jsonAt(data, "non_lues")).value_or(0)};
}

}  // namespace

const Loader<Inbox> inboxProvider{[](Ref ref) -> Task<Inbox> {
    ref.watch(apiClientProvider);
    Inbox inbox = co_await fetchInbox(ref, {}, 1);
    if (ref.isCurrent()) ref.setData(unreadNotificationsProvider, inbox.unread);
    keepWhatIsBelow(inbox, ref, inboxProvider, {}, &NotificationRecord::id);
    co_return inbox;
}};

Task<void> loadMoreNotifications(Providers providers) { return loadMore(providers, inboxProvider, {}, fetchInbox); }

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
        for (NotificationRecord& each : inbox.all) each.estLue = true;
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
        const auto read = std::ranges::find(inbox.all, id, &NotificationRecord::id);
        if (read == inbox.all.end() || std::exchange(read->estLue, true)) return;
        inbox.unread = std::max(inbox.unread - 1, 0LL);
    });
}
