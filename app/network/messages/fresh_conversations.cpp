#include "app/network/messages/fresh_conversations.h"

#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/core/unread_notifications.h"
#include "app/network/services/conversations.h"
#include "app/network/services/orders.h"

namespace {

// On a poor line the last look may still be under way, and then no other is begun.
void lookForMessages(const Providers& providers) {
    const auto* known = providers.known(conversationsProvider, false);
    if (known && !known->isLoading) providers.invalidate(conversationsProvider, false);
}

}  // namespace

class FreshConversations::State final : public ViewState<FreshConversations> {
    void opened() override {
        lookForMessages(providers());
        coming_ = onReturnTo(context(), [this] { lookForMessages(providers()); });
    }
    View build(Context&) override { return view().child; }

    Subscription coming_;
};
OpenedPart FreshConversations::open() { return openState<FreshConversations>(); }

namespace {

struct NewsOfUser {
    bool operator==(const NewsOfUser&) const = default;
    class State;
};

class NewsOfUser::State final : public ViewState<NewsOfUser> {
    void opened() override {
        next_ = every(30s, [this] { lookForMessages(providers()); });
        notifications_ = providers().listen([this] { lookForOrders(); }, unreadNotificationsProvider);
    }
    // Every order brings a notification, so a higher number of them may mean a new order.
    void lookForOrders() {
        const auto& unread = providers().read(unreadNotificationsProvider);
        if (!unread.hasData()) return;
        const qint64 count = *unread;
        const auto before = std::exchange(notified_, count);
        if (before && count > *before) providers().invalidate(waitingOrdersProvider);
    }
    View build(Context&) override { return nullptr; }

    std::optional<qint64> notified_;
    Timer next_;
    Subscription notifications_;
};

}  // namespace

View NetworkNews::build(Context& context) const {
    return context.watch(sessionProvider).session ? View{NewsOfUser{}} : View{};
}
