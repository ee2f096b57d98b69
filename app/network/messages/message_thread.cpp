/*
 * Shows one conversation as a scrolling column, sent messages first and unsent ones below, and
 * keeps it current. Messages are loaded newest first, and the rows turn that order round. Loading
 * marks messages as read, so listeners to the list of conversations, the open pages and the window
 * let new ones load only while the end of the conversation is in sight. Builds pass the data
 * through followThread(), which announces what is new and fetches older pages near the top. That a
 * conversation is being read is shared through readConversationsProvider, where closed() has to
 * undo what the open thread entered.
 */
#include "app/network/messages/message_parts.h"

#include <set>
#include <span>

#include "app/core/sound.h"
#include "app/frame/app_root.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/date_field.h"
#include "app/kit/paging_footer.h"
#include "app/kit/screen.h"
#include "engine/views/spoken.h"

namespace {

// Also the age from which row() lets a message stand still from the start.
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

// The local day counts, so a message of 23:30 UTC may belong to the next day. One without a time
// has no day.
std::optional<QDate> dayOf(const MessageModel& message) {
    return message.createdAt ? std::optional{message.createdAt->toLocal().date()} : std::nullopt;
}

// The day stands above its first message. The messages come with the newest first.
View dayLine(const std::vector<MessageModel>& messages, size_t index) {
    const auto day = dayOf(messages[index]);
    // The older neighbour is at index + 1. With days 5, 5, 4 from the newest, index 0 gets no
    // line, index 1 gets the 5 and index 2, the oldest, the 4.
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

// The counts of new messages in this conversation and in all, from the list of conversations.
struct UnreadCounts {
    qint64 here = 0, inAll = 0;
    std::optional<DateTime> last;
    bool operator==(const UnreadCounts&) const = default;
};

// Without a loaded list both counts stay 0. A conversation missing from the list leaves `here` at
// 0, while `inAll` may still be known.
UnreadCounts unreadCountsOf(const Providers& providers, qint64 conversation) {
    UnreadCounts unread;
    const auto* known = providers.peek(conversationsProvider, false);
    if (known && known->hasData()) unread.inAll = (*known)->page.unread;
    if (const auto listed = listedConversation(providers, conversation)) {
        unread.here = listed->nonLus;
        unread.last = listed->dernierMessageA;
    }
    return unread;
}

// Keeps its height while messages are loaded, so that the others don't move.
View olderMessages(const Messages& thread, const std::function<void()>& onRetry) {
    if (thread.page.dernierePage < 2) return {};
    return Box{.minHeight = 44,
               .child = thread.hasMore() ? View{LoadMoreFooter{thread.isLoadingMore, thread.loadMoreError, {}, onRetry}}
                                         : View{}};
}

}  // namespace

class MessageThread::State final : public ViewState<MessageThread> {
    qint64 id() const { return view().conversation; }

    void opened() override {
        // The counts come first: updateIsRead() looks at them, and conversationsChanged() compares
        // new ones with them.
        unread_ = unreadCountsOf(providers(), id());
        updateIsRead();
        // A message may have come a moment ago, and whoever opens a conversation expects all of them.
        if (providers().peek(messagesProvider, id())) loadAgain();
        conversations_ = providers().listen([this] { conversationsChanged(); }, conversationsProvider, false);
        pages_ = providers().listen([this] { updateIsRead(); }, openPagesProvider);
        window_ = providers().listen([this] { updateIsRead(); }, isWindowMinimisedProvider);
    }
    void loadAgain() { providers().invalidate(messagesProvider, id()); }

    void closed() override {
        stopSounds(providers());
        // Takes this thread's entry out of the shared set. Left behind, it would make a closed
        // conversation count as being read.
        setRead(false);
    }

    // --- what is read

    // Loading messages marks them as read. So new ones wait until their reader has the end of the conversation in
    // sight.
    void updateIsRead() {
        const bool isSeen = isUppermost(context()) && !providers().read(isWindowMinimisedProvider);
        // setRead() stands first because it has to record a change in either direction. Messages
        // are loaded just on the change to being read, and with some waiting, so scrolling about
        // doesn't load them again.
        if (setRead(isSeen && isAtEnd_) && isRead_ && unread_.here > 0) loadAgain();
    }
    bool setRead(bool isRead) {
        if (std::exchange(isRead_, isRead) == isRead) return false;
        // A multiset, since two threads may show the same conversation. Erasing by iterator takes
        // out one entry; erasing by value would take the other thread's too.
        std::multiset<qint64> all = providers().read(readConversationsProvider);
        if (isRead)
            all.insert(id());
        else if (const auto own = all.find(id()); own != all.end())
            all.erase(own);
        providers().set(readConversationsProvider, std::move(all));
        return true;
    }

    void conversationsChanged() {
        const UnreadCounts unread = unreadCountsOf(providers(), id());
        // A rise of the total counts as well, since this conversation may be missing from the
        // list. A fall from 3 to 2 with none here is no news. One unread message here with the
        // same counts and time as before isn't either, but a later time is.
        const bool isMore = unread.here > 0 || unread.inAll > unread_.inAll;
        const bool hasMore = isMore && unread != unread_;
        unread_ = unread;
        if (hasMore && isRead_) loadAgain();
        rebuild();
    }

    // The marks in the list are out of date once the messages are loaded.
    void followThread(const Loaded<Messages>& thread) {
        // The exchange comes first so that isLoading_ stays current whatever the rest says. This
        // is true in the one build that sees a load end without failure.
        const bool isDone = std::exchange(isLoading_, thread.isLoading) && !thread.isLoading && !thread.hasFailed();
        // Compared by pointer, so that builds with the same data pass by and don't announce it
        // again.
        if (thread.hasData() && std::exchange(followed_, thread.data) != thread.data) {
            announceNew(*thread);
            // The offset is looked at once the new rows are in place. A first page too short to
            // scroll would otherwise not lead to the next one, as no scrolling sets it off.
            afterFrame([this] { loadOlderInTime(); });
        }
        if (isDone && isRead_ && unread_.here > 0) reloadConversations(providers());
    }

    // New messages stand before all others.
    void announceNew(const Messages& messages) {
        forgetArrived(providers(), id(), messages);
        const std::set<qint64> before = seen_;
        for (const MessageModel& message : *messages.all) seen_.insert(message.id);
        // The first load just fills seen_: what was there before the thread opened isn't
        // announced.
        if (!std::exchange(hasShownAny_, true)) return;
        // With 3, 2, 1 seen and 5, 4, 3, 2, 1 loaded, the search stops at 3 and leaves 5 and 4 as
        // added. Older pages stand behind known messages, so they aren't taken for news.
        const auto firstKnown = std::ranges::find_if(
            *messages.all, [&before](const MessageModel& each) { return before.contains(each.id); });
        const std::span added{messages.all->begin(), firstKnown}, known{firstKnown, messages.all->end()};
        for (const MessageModel& message : added) {
            if (!message.deMoi) arrivedAt_[message.id] = uptime();
            announce(context(), message.deMoi ? "Message envoyé." : "Nouveau message : " + spokenContent(message));
        }
        // The first words of the user can be told only when the whole conversation is loaded and
        // none of the known messages is theirs.
        const bool isFirst = !messages.hasMore() && std::ranges::none_of(known, &MessageModel::deMoi);
        // This runs inside build(), so the callback waits until the frame is done.
        if (isFirst && std::ranges::any_of(added, &MessageModel::deMoi))
            afterFrame([this] { callSafely(view().onFirstSent); });
    }

    // --- where one reads

    void scrolled() {
        const ScrollControl& scroll = view().scroll;
        const bool isAtEnd = scroll.offset() >= scroll.end() - 1;
        if (std::exchange(isAtEnd_, isAtEnd) != isAtEnd) {
            updateIsRead();
            rebuild();
        }
        loadOlderInTime();
    }
    void loadOlderInTime() {
        constexpr double inTime = 600;
        const auto& thread = providers().read(messagesProvider, id());
        // After a failure scrolling asks for nothing more, or every movement would repeat it. The
        // footer's retry calls loadOlder() directly.
        const bool isWanted = thread.hasData() && thread->hasMore() && thread->loadMoreError.isEmpty();
        if (isWanted && view().scroll.offset() < inTime) loadOlder();
    }
    void loadOlder() { start(loadMore(providers(), messagesProvider, id())); }

    void showNewest() {
        // The end isn't known before the new row is laid out, hence the wait and a target beyond
        // any real length.
        afterFrame([this] { view().scroll.jumpTo(1e9); });
    }
    // A user who reads further up sees that something new has come.
    View newsBelow() {
        if (isAtEnd_ || unread_.here == 0) return {};
        const AppButton button{.label = unread_.here == 1 ? "Nouveau message" : "Nouveaux messages",
                               .size = ButtonSize::Small,
                               .icon = "chevron-down",
                               .onTap = [this] { view().scroll.glideTo(view().scroll.end()); }};
        return Aligned{.y = 1, .child = Layer{.child = Box{.padding = gap12, .child = LiveRegion{button}}}};
    }

    // --- what is done with messages

    Task<void> giveUpUnsent(UnsentMessage message) {
        const Question question{.title = "Retirer ce message ?",
                                .message = message.mayHaveArrived
                                               ? "La connexion a coupé : il est peut-être déjà arrivé."
                                               : "Il n’a pas été envoyé et sera perdu.",
                                .confirmLabel = "Retirer",
                                .isDestructive = true};
        if (co_await showConfirmDialog(context(), question)) removeUnsent(providers(), id(), message.id);
    }

    Task<void> remove(MessageModel message) {
        const Question question{.title = "Supprimer ce message ?",
                                .message = "Il disparaîtra de la conversation, pour vous comme pour votre confrère.",
                                .confirmLabel = "Supprimer",
                                .isDestructive = true};
        // Of two confirmed questions about the same message the second ends here. While the id is
        // in removing_, row() offers no deletion.
        if (!co_await showConfirmDialog(context(), question) || !removing_.insert(message.id).second) co_return;
        if (message.kind() == MessageKind::Voice) stopSounds(providers());
        rebuild();
        co_await tellOutcome(context(), deleteMessage(providers(), id(), message), "Message supprimé.");
        removing_.erase(message.id);
        if (isShown()) rebuild();
    }

    View row(const std::vector<MessageModel>& messages, size_t index) {
        const MessageModel& message = messages[index];
        MessageBubble bubble{message};
        const auto& photos = providers().read(sentPhotosProvider);
        if (const auto photo = photos.find(message.id); photo != photos.end()) bubble.photo = photo->second;
        if (message.deMoi && message.id && !removing_.contains(message.id))
            bubble.onDelete = [this, message] { start(remove(message)); };
        const auto arrived = arrivedAt_.find(message.id);
        // Times are in milliseconds. A message noted at 1000 rises if its row is built at 1200,
        // but stands at once if it is built at 1400, as after scrolling back to it.
        const bool isNew = arrived != arrivedAt_.end() && uptime() - arrived->second < double(arrival.count());
        const Transition rising{.in = arrival, .look = [](double step) {
                                    return Layer{.opacity = step, .shift = {0, 8 * (1 - step)}};
                                }};
        const View shown = Column{.children = {dayLine(messages, index), bubble}};
        return keyed(quint64(message.id), Appearing{.transition = rising, .startsThere = !isNew, .child = shown});
    }

    View unsentRow(const std::vector<UnsentMessage>& unsent, size_t index) {
        const UnsentMessage& message = unsent[index];
        // With three unsent messages and the first failed, the third tells that it is held up and
        // the second doesn't, so it is said once. A single message can't be held up by itself.
        const bool isLast = index > 0 && index + 1 == unsent.size();
        return keyed("unsent " + QString::number(message.id),
                     UnsentBubble{message, isLast && unsent.front().state == UnsentMessage::State::Failed,
                                  [this, message] { sendAgain(providers(), id(), message.id); },
                                  [this, message] { start(giveUpUnsent(message)); }});
    }

    // A message that the thread has already may still wait for its answer.
    std::vector<UnsentMessage> unsentIn(Context& context, const Messages& thread) {
        std::vector<UnsentMessage> unsent = ::unsentIn(context.watch(unsentProvider), id()).messages;
        const quint64 last = unsent.empty() ? 0 : unsent.back().id;
        // A higher id than any before means something newly written, so the view goes to the foot.
        // If 7 is removed and 6 is left, the maximum stays 7 and nothing jumps. The erasing below
        // comes later, since it may take out the newest one.
        if (last > std::exchange(lastUnsent_, std::max(last, lastUnsent_))) showNewest();
        std::erase_if(unsent, [&](const UnsentMessage& each) { return arrivalOf(providers(), id(), each, thread); });
        return unsent;
    }

    View build(Context& context) override {
        const auto& thread = context.watch(messagesProvider, id());
        // Called without data too, so that the start of a load is noticed and its end can be told.
        followThread(thread);
        if (!thread.hasData())
            return Aligned{.child = whileLoading(loadStateOf(thread, "Les messages n’ont pas pu être chargés."),
                                                 [this] { loadAgain(); })};
        const std::vector<UnsentMessage> unsent = unsentIn(context, *thread);
        const size_t sent = thread->all->size();
        if (sent + unsent.size() == 0)
            return Aligned{.child = MessageState{
                               .icon = "message-circle", .title = "Aucun message", .message = view().invitation}};
        const LazyColumn rows{.count = int(sent + unsent.size()),
                              .gap = gap8,
                              .usualHeight = 44,
                              .row = [this, messages = thread->all, unsent, sent](int i) {
                                  // With 3 sent and 2 unsent, row 0 is messages[2], the oldest,
                                  // row 2 is messages[0], and rows 3 and 4 are unsent 0 and 1.
                                  return size_t(i) < sent ? row(*messages, sent - 1 - i) : unsentRow(unsent, i - sent);
                              }};
        const View lines = Column{.children = {olderMessages(*thread, [this] { loadOlder(); }), keyed("rows", rows)}};
        // The messages stand at the foot, even when they are few.
        const Measured all{[this, lines](Context&, QSizeF room) -> View {
            const View atFoot =
                Box{.minHeight = room.height(),
                    .child = Column{.along = Along::End, .children = {Box{.padding = {gap16, gap12}, .child = lines}}}};
            return Scroll{.control = view().scroll,
                          .onScroll = [this](double) { scrolled(); },
                          .startsAtEnd = true,
                          .child = atFoot};
        }};
        return Stack{{all, newsBelow()}};
    }

    UnreadCounts unread_;
    // isAtEnd_ starts true to match the scroll, which starts at its end.
    bool isLoading_ = false, isAtEnd_ = true, isRead_ = false, hasShownAny_ = false;
    std::shared_ptr<const Messages> followed_;
    quint64 lastUnsent_ = 0;
    std::set<qint64> seen_, removing_;
    std::map<qint64, double> arrivedAt_;
    Subscription conversations_, pages_, window_;
};
OpenedPart MessageThread::open() { return openState<MessageThread>(); }
