#pragma once

#include "app/network/services/long_list.h"
#include "app/records/notifications.h"

struct InboxPage : PageModel<NotificationRecord> {
    qint64 unread = 0;  // those included that aren't loaded yet
    bool operator==(const InboxPage&) const = default;
};
using Inbox = PagedListState<InboxPage>;
extern const PagedList<InboxPage, Nothing> inboxProvider;

Task<void> markAllNotificationsRead(Providers providers);
Task<void> markNotificationRead(Providers providers, NotificationRecord notification);  // never fails
