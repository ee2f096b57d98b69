#pragma once

#include "app/records/notifications.h"
#include "engine/providers.h"

struct Inbox {
    std::vector<NotificationRecord> notifications;  // the latest first
    qint64 unread = 0;                              // those included that it doesn't tell any more
    bool operator==(const Inbox&) const = default;
};
extern const Loader<Inbox> inboxProvider;

Task<void> markAllNotificationsRead(Providers providers);
Task<void> markNotificationRead(Providers providers, NotificationRecord notification);  // never fails
