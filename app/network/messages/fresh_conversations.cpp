/*
 * Renews the conversations when a page opens, when it is returned to and every 30 seconds, and
 * tells of messages that fail. A view that draws nothing holds the timer and the listeners, and is
 * built only while there is a session. It also renews the waiting orders when the count of unread
 * notifications grows. The guard around it asks before unsent messages are given up.
 */
#include "app/network/messages/message_parts.h"

#include "app/core/openers.h"
#include "app/core/unread_notifications.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/screen.h"
#include "app/network/services/orders.h"

namespace {

QString nameOf(const Providers& providers, qint64 conversation) {
    const auto listed = listedConversation(providers, conversation);
    return listed ? listed->name() : QString{};
}

// On a poor line the last look may still be under way, and then no other is begun.
void lookForMessages(const Providers& providers) {
    const auto* known = providers.peek(conversationsProvider, false);
    if (known && !known->isLoading) providers.invalidate(conversationsProvider, false);
}

}  // namespace

class FreshConversations::State final : public ViewState<FreshConversations> {
    void opened() override {
        lookForMessages(providers());
        coming_ = onReturnTo(context(), [this] { lookForMessages(providers()); });
    }
    View build(Context&) override { return view().child; }

    // Kept as a field because its callback uses this state, so both must last equally long.
    Subscription coming_;
};
OpenedPart FreshConversations::open() { return openState<FreshConversations>(); }

namespace {

struct NewsOfUser {
    class State;
};

class NewsOfUser::State final : public ViewState<NewsOfUser> {
    void opened() override {
        next_ = every(30s, [this] { lookForMessages(providers()); });
        notifications_ = providers().listen([this] { lookForOrders(); }, unreadNotificationsProvider);
        unsent_ = providers().listen([this] { tellFailures(); }, unsentProvider);
    }

    // The user may be elsewhere when a message fails.
    void tellFailures() {
        // The set is filled anew with the messages that are failed now. One that stays failed is
        // told once; if a change shows it in another state and it then fails again, it is told
        // again.
        const std::set<quint64> told = std::exchange(told_, {});
        for (const auto& [conversation, unsent] : UnsentByConversation{providers().read(unsentProvider)}) {
            const UnsentMessage* failed = unsent.failed();
            if (!failed) continue;
            told_.insert(failed->id);
            // The id is already in told_ here, so a failure in a conversation that is being read
            // counts as told and brings no toast after the user leaves it.
            if (told.contains(failed->id) || providers().read(readConversationsProvider).contains(conversation))
                continue;
            const QString name = nameOf(providers(), conversation);
            const auto see = [context = context(), id = conversation, name] {
                ::start(openConversation(context, id, name));
            };
            showToast(context(), {.title = joinKnown({"Message non envoyé", name}, " à "),
                                  .description = failed->failure,
                                  .isFailure = true,
                                  .actionLabel = "Voir",
                                  .onAction = see,
                                  .time = 15s});
        }
    }

    // Every order brings a notification, so a higher number of them may mean a new order.
    void lookForOrders() {
        const auto& unread = providers().read(unreadNotificationsProvider);
        if (!unread.hasData()) return;
        const qint64 count = *unread;
        // The first count merely sets the mark. Going from 3 to 5 renews the orders; going from 5
        // to 2 lowers the mark, so that a later 3 renews them again.
        const auto before = std::exchange(notified_, count);
        if (before && count > *before) providers().invalidate(waitingOrdersProvider);
    }
    View build(Context&) override { return nullptr; }

    std::set<quint64> told_;  // of those that have failed
    std::optional<qint64> notified_;
    Timer next_;
    Subscription notifications_, unsent_;
};

}  // namespace

View NetworkNews::build(Context& context) const {
    QStringList partners;
    bool isHeld = false;
    for (const auto& [conversation, unsent] : context.watch(unsentProvider)) {
        if (unsent.isEmpty()) continue;
        isHeld = true;
        partners += nameOf(context, conversation);
    }
    // A conversation that isn't listed has an empty name. It still holds the user back through
    // isHeld, but would leave a stray comma in the question.
    partners.removeAll({});
    const Question question{
        .title = "Abandonner ce que vous avez écrit ?",
        .message = joinKnown({"Un message n’est pas encore envoyé", partners.join(", ")}, " : ") + '.',
        .confirmLabel = "Abandonner",
        .isDestructive = true};
    const View news = context.watch(sessionProvider).session ? View{NewsOfUser{}} : View{};
    return UnsavedInputGuard{.child = news, .holds = isHeld, .question = question};
}
