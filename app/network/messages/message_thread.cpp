#include "app/network/messages/message_thread.h"

#include <set>

#include "app/core/navigation.h"
#include "app/core/sound.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/date_field.h"
#include "app/kit/message_state.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "app/network/messages/message_bubble.h"
#include "app/network/services/conversations.h"
#include "engine/views/layout.h"
#include "engine/views/motion.h"
#include "engine/views/scroll.h"
#include "engine/views/spoken.h"

namespace {

using Messages = std::vector<MessageModel>;

constexpr Millis arrival = 320ms;

struct DayLabel {
    QDate day;
    bool operator==(const DayLabel&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const View pill =
            Box{.padding = {gap12, gap4},
                .fill = theme.muted,
                .radius = 12,
                .child = Text{dayHeading(day), {.size = theme.text.extraSmall, .color = theme.mutedText}}};
        return Box{.padding = {0, gap8}, .child = Row{.along = Along::Center, .children = {pill}}};
    }
};

std::optional<QDate> dayOf(const MessageModel& message) {
    return message.createdAt ? std::optional{message.createdAt->toLocal().date()} : std::nullopt;
}

// The day stands above its first message. The messages come with the newest first.
View dayAbove(const Messages& messages, size_t index) {
    const auto day = dayOf(messages[index]);
    const bool isFirst = index + 1 == messages.size() || dayOf(messages[index + 1]) != day;
    return day && isFirst ? View{DayLabel{*day}} : View{};
}

// The text of a message, or what it is when it has none.
QString spokenContent(const MessageModel& message) {
    if (!message.contenu.isEmpty()) return message.contenu;
    switch (message.kind()) {
        case MessageKind::Photo: return "photo";
        case MessageKind::Voice: return "vocal";
        case MessageKind::Document: return message.fileName();
        case MessageKind::Offer: return "proposition de " + formatMoney(message.montantPropose);
        case MessageKind::Text: break;
    }
    return {};
}

// What the lists of conversations tell about new messages.
struct Standing {
    qint64 unreadHere = 0, unreadInAll = 0;
    std::optional<DateTime> last;
    bool operator==(const Standing&) const = default;
};

Standing standingOf(const Providers& providers, qint64 conversation) {
    Standing standing;
    const auto* known = providers.known(conversationsProvider, false);
    if (known && known->hasData()) standing.unreadInAll = (*known)->unread;
    if (const auto listed = listedConversation(providers, conversation)) {
        standing.unreadHere = listed->nonLus;
        standing.last = listed->dernierMessageA;
    }
    return standing;
}

}  // namespace

class MessageThread::State final : public ViewState<MessageThread> {
    void opened() override {
        const qint64 id = view().conversation;
        // A message may have come a moment ago, and whoever opens a conversation expects all of them.
        if (providers().known(messagesProvider, id)) providers().invalidate(messagesProvider, id);
        standing_ = standingOf(providers(), id);
        conversations_ = providers().listen([this] { conversationsChanged(); }, conversationsProvider, false);
        coming_ = onReturnTo(context(), [this] {
            if (standing_.unreadHere > 0) loadAgain();
        });
    }
    void loadAgain() { providers().invalidate(messagesProvider, view().conversation); }

    void closed() override { stopSounds(providers()); }

    void conversationsChanged() {
        const Standing standing = standingOf(providers(), view().conversation);
        const bool isMore = standing.unreadHere > 0 || standing.unreadInAll > standing_.unreadInAll;
        const bool hasMore = isMore && standing != standing_;
        standing_ = standing;
        if (hasMore && isUppermost(context())) loadAgain();
    }

    // Loading messages marks them as read. So they are only loaded while this page can be seen, and the marks in the
    // list are then out of date.
    void follow(const Loaded<Messages>& thread) {
        const bool isDone = std::exchange(isLoading_, thread.isLoading) && !thread.isLoading && !thread.hasFailed();
        if (thread.hasData()) noteArrivals(*thread);
        if (isDone && standing_.unreadHere > 0) reloadConversations(providers());
    }

    void noteArrivals(const Messages& messages) {
        for (const MessageModel& message : messages) {
            if (!message.id || !seen_.insert(message.id).second || !hasShownAny_) continue;
            arrivedAt_[message.id] = uptime();
            if (message.deMoi) showNewest();
            sayNow(context(), message.deMoi ? "Message envoyé." : "Nouveau message : " + spokenContent(message));
        }
        hasShownAny_ = true;
    }

    void showNewest() {
        afterFrame([this] { view().scroll.jumpTo(1e9); });
    }

    Task<void> remove(MessageModel message) {
        const Question question{.title = "Supprimer ce message ?",
                                .message = "Il disparaîtra de la conversation, pour vous comme pour votre confrère.",
                                .confirmLabel = "Supprimer",
                                .isDestructive = true};
        if (!co_await showConfirmDialog(context(), question) || !removing_.insert(message.id).second) co_return;
        if (message.kind() == MessageKind::Voice) stopSounds(providers());
        rebuild();
        co_await tellOutcome(context(), deleteMessage(providers(), view().conversation, message), "Message supprimé.");
        removing_.erase(message.id);
        if (isShown()) rebuild();
    }

    View row(const Messages& messages, size_t index) {
        const MessageModel& message = messages[index];
        MessageBubble bubble{message};
        if (message.deMoi && message.id && !removing_.contains(message.id))
            bubble.onDelete = [this, message] { start(remove(message)); };
        const auto arrived = arrivedAt_.find(message.id);
        const bool isNew = arrived != arrivedAt_.end() && uptime() - arrived->second < double(arrival.count());
        const Transition rising{.in = arrival, .look = [](double step) {
                                    return Layer{.opacity = step, .shift = {0, 8 * (1 - step)}};
                                }};
        const View shown = Column{.across = Across::Stretch, .children = {dayAbove(messages, index), bubble}};
        return keyed(quint64(message.id), Appearing{.transition = rising, .startsThere = !isNew, .child = shown});
    }

    View build(Context& context) override {
        const qint64 id = view().conversation;
        const auto& thread = context.watch(messagesProvider, id);
        follow(thread);
        if (!thread.hasData())
            return Placed{.child =
                              whileLoading(loadStateOf(thread, "Les messages n’ont pas pu être chargés."),
                                           [context, id] { context.providers().invalidate(messagesProvider, id); })};
        if (thread->empty())
            return Placed{.child = MessageState{
                              .icon = "message-circle", .title = "Aucun message", .message = view().invitation}};
        const auto last = thread->size() - 1;
        const Rows rows{.count = int(thread->size()),
                        .gap = gap8,
                        .usualHeight = 44,
                        .row = [this, messages = thread.data, last](int i) { return row(*messages, last - i); }};
        // The messages stand at the foot, even when they are few.
        return Measured{[rows, scroll = view().scroll](Context&, QSizeF room) -> View {
            const View lines = Box{.padding = {gap16, gap12}, .child = rows};
            const View atFoot =
                Box{.minHeight = room.height(),
                    .child = Column{.along = Along::End, .across = Across::Stretch, .children = {lines}}};
            return Scroll{.control = scroll, .startsAtEnd = true, .child = atFoot};
        }};
    }

    Standing standing_;
    bool isLoading_ = false, hasShownAny_ = false;
    std::set<qint64> seen_, removing_;
    std::map<qint64, double> arrivedAt_;
    Subscription conversations_, coming_;
};
OpenedPart MessageThread::open() { return openState<MessageThread>(); }
