/*
 * Loads the user's notifications page by page and marks them as read, one or all at once. Every
 * page brings the unread count along, and loadInbox copies the count of the first page to
 * unreadNotificationsProvider. Both marking functions wait for the service before they go through
 * showChangedInbox, which alters the records and the count together, so that the list and the
 * count shown elsewhere keep agreeing.
 */
#include "app/network/services/notifications.h"

#include "app/core/unread_notifications.h"
#include "app/core/write_once.h"

namespace {

QString lastName(const Json& name) { return jsonText(name).section('\\', -1); }  // of App\Models\Commande
bool isThere(const Json&) { return true; }

Task<InboxPage> fetchInbox(Providers providers, Nothing, qint64 number) {
    // The first page is asked for without a number. An unread count that is missing or can't be
    // read becomes 0 below.
    const Json query = number > 1 ? Json{{"page", number}} : Json::object();
    const Json answer = co_await ApiClient{providers}.getJson("/notifications", query);
    const Json& data = jsonAt(answer, "data");
    co_return InboxPage{pageIn<NotificationRecord>(jsonAt(data, "notifications"), number),
                        looseWholeNumber(jsonAt(data, "non_lues")).value_or(0)};
}

Task<Inbox> loadInbox(Ref ref, Nothing) {
    ref.watch(apiClientProvider);
    Inbox inbox{co_await fetchInbox(ref, {}, 1)};
    // A load that is no longer the current one may still end late, and must not overwrite a newer
    // count.
    if (ref.isCurrent()) ref.setData(unreadNotificationsProvider, inbox.page.unread);
    keepWhatIsBelow(inbox, ref, inboxProvider, {}, &NotificationRecord::id);
    co_return inbox;
}

}  // namespace

Fields NotificationRecord::fields() const {
    return {"NotificationRecord",
            {{"id", id, looseWholeNumber},
             {"titre", titre, jsonText},
             {"message", message, jsonText},
             {"type", type, jsonText},
             {"source_type", sourceType, lastName},
             {"source_id", sourceId, looseWholeNumber},
             {"date_lecture", estLue, isThere},
             {"created_at", creeLe, looseDate}}};
}

const PagedList<InboxPage, Nothing> inboxProvider{{loadInbox}, fetchInbox, restNotLoaded};

namespace {

// Shows the change at once, whether or not the notifications can be loaded again.
void showChangedInbox(const Providers& providers,
                      const std::function<void(std::vector<NotificationRecord>& all, qint64& unread)>& change) {
    showChange(providers, inboxProvider, {}, [&](Inbox& inbox) {
        inbox.changeRecords([&](auto& all) { change(all, inbox.page.unread); });
        providers.setData(unreadNotificationsProvider, inbox.page.unread);
    });
}

Task<void> sendReadMark(Providers providers, QString path) { return changeOnce(providers, {"POST", path, {}, true}); }

}  // namespace

// A failure goes on to the caller and leaves the inbox as it was shown.
Task<void> markAllNotificationsRead(Providers providers) {
    co_await sendReadMark(providers, "/notifications/tout-lu");
    showChangedInbox(providers, [](auto& all, qint64& unread) {
        for (NotificationRecord& each : all) each.estLue = true;
        unread = 0;
    });
}

Task<void> markNotificationRead(Providers providers, NotificationRecord notification) {
    if (notification.estLue) co_return;
    try {
        co_await sendReadMark(providers, QString{"/notifications/%1/lue"}.arg(notification.id));
    } catch (...) {
        co_return;  // the next count tells whether it was marked
    }
    // The record is looked up by its id, since the inbox may have changed while the service was
    // answering.
    showChangedInbox(providers, [id = notification.id](auto& all, qint64& unread) {
        const auto read = std::ranges::find(all, id, &NotificationRecord::id);
        // std::exchange sets the mark and returns the old one, so a notification marked meanwhile
        // isn't subtracted twice.
        if (read == all.end() || std::exchange(read->estLue, true)) return;
        unread = std::max(unread - 1, 0LL);
    });
}
