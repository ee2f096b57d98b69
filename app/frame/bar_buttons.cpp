/*
 * Small views for the bars and menus: the logo that opens the side menu, the ways to the assistant
 * and to the notifications, and a badge with a count. They watch providers, so they are built
 * again as the session, the availability or the unread count changes. The bell alone keeps state,
 * a timer that has its count fetched anew.
 */
#include "app/frame/frame_parts.h"

#include "app/assistant/services/assistant.h"
#include "app/core/destinations.h"
#include "app/core/unread_notifications.h"
#include "app/kit/brand_marks.h"
#include "app/kit/screen.h"

View BrandMarkButton::build(Context& context) const {
    return Tap{.onTap = [context] { openSideMenu(context); },
               .spokenLabel = "Tolvi — ouvrir la gestion",
               .hidesChildText = true,
               .radius = themeOf(context).controlRadius,
               .child = Box{.padding = gap4, .child = BrandLogo{30}}};
}

View AssistantButton::build(Context& context) const {
    constexpr auto path = "/assistant";
    if (!canAccess(path, context.watch(sessionProvider).session)) return nullptr;
    const auto& isThere = context.watch(assistantAvailableProvider);
    if (!isThere.hasData() || !*isThere) return nullptr;
    return IconOnlyButton{.icon = "mic", .label = "Assistant vocal", .onTap = wayTo(context, path)};
}

class NotificationsButton::State final : public ViewState<NotificationsButton> {
    void opened() override {
        everyMinute_ = every(1min, [this] {
            // A request that takes longer than a minute is left to finish; invalidating it each
            // time would start it over and the count might never arrive.
            const bool isAsking = providers().read(unreadNotificationsProvider).isLoading;
            if (!isAsking) providers().invalidate(unreadNotificationsProvider);
        });
    }

    View build(Context& context) override {
        const auto& unread = context.watch(unreadNotificationsProvider);
        // Without data the count is 0, and the button then has neither a number nor the addition
        // to its spoken label. With 3 unread, both tell of the 3.
        const int count = unread.hasData() ? int(*unread) : 0;
        const QString news = count > 0 ? ", " + formatCountOf(count, "non lue") : QString{};
        return IconOnlyButton{.icon = "bell", .label = "Notifications" + news, .count = count, .onTap = [context] {
                                  goOrPush(context, "/notifications");
                              }};
    }

    Timer everyMinute_;
};
OpenedPart NotificationsButton::open() { return openState<NotificationsButton>(); }

// An entry without a counting function counts as 0, and anything below 1 gives an empty view
// instead of a badge.
View WaitingCount::build(Context& context) const {
    const qint64 waiting = count ? count(context) : 0;
    return waiting < 1 ? View{} : AppBadge{formatCount(waiting), themeOf(context).accent};
}
