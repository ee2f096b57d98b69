#pragma once

#include "app/network/services/long_list.h"
#include "app/records/notifications.h"

struct Inbox : LongList<NotificationRecord> {
    qint64 unread = 0;  // those included that aren't loaded yet
    bool operator==(const Inbox&) const = default;
};
extern const Loader<Inbox> inboxProvider;
Task<void> loadMoreNotifications(Providers providers);

Task<void> markAllNotificationsRead(Providers providers);
Task<void> markNotificationRead(Providers providers, NotificationRecord notification);  // never fails
