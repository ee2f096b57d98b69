/*
 * Shows a bell with the number of unread notifications, which opens their page when tapped. A
 * timer marks the number as outdated once a minute, and the build that watches it then follows the
 * new value.
 */
#include "app/frame/notifications_button.h"

#include "app/core/navigation.h"
#include "app/core/unread_notifications.h"
#include "app/kit/buttons.h"
#include "app/kit/text_format.h"

class NotificationsButton::State final : public ViewState<NotificationsButton> {
    void opened() override {
        everyMinute_ = every(1min, [this] {
            // A request that takes longer than a minute is left to finish instead of being started
            // over.
            const bool isAsking = providers().read(unreadNotificationsProvider).isLoading;
            if (!isAsking) providers().invalidate(unreadNotificationsProvider);
        });
    }

    View build(Context& context) override {
        const auto& unread = context.watch(unreadNotificationsProvider);
        // Without data the count is 0, and the label is then just the word for notifications, with
        // no number after it.
        const int count = unread.hasData() ? int(*unread) : 0;
        const QString news = count > 0 ? ", " + formatCountOf(count, "non lue") : QString{};
        return IconOnlyButton{.icon = "bell", .label = "Notifications" + news, .count = count, .onTap = [context] {
                                  goOrPush(context, "/notifications");
                              }};
    }

    Timer everyMinute_;
};
OpenedPart NotificationsButton::open() { return openState<NotificationsButton>(); }
