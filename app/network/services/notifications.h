#pragma once

#include "app/network/services/long_list.h"

// Notifications: events in the shop or on the network that concern the user.
struct NotificationRecord {
    qint64 id = 0;
    QString titre = "Notification", message, type = "info";
    std::optional<QString> sourceType;  // what it is about, as "Commande"
    std::optional<qint64> sourceId;
    bool estLue = false;
    std::optional<DateTime> creeLe;

    Fields fields() const;
};

struct InboxPage : PageModel<NotificationRecord> {
    qint64 unread = 0;  // those included that aren't loaded yet
    bool operator==(const InboxPage&) const = default;
};
using Inbox = PagedListState<InboxPage>;
extern const PagedList<InboxPage, Nothing> inboxProvider;

Task<void> markAllNotificationsRead(Providers providers);
Task<void> markNotificationRead(Providers providers, NotificationRecord notification);  // never fails
