#pragma once

#include <set>

#include "app/core/write_once.h"
#include "app/network/services/long_list.h"
#include "app/records/messages.h"

// Messages between professionals, and with the support. The service sorts: pinned conversations first, then the latest;
// messages from the newest on.

// One answer tells the list and how much is unread in all, so that the marks agree everywhere.
struct ConversationsPage : PageModel<ConversationModel> {
    qint64 unread = 0;
    bool operator==(const ConversationsPage&) const = default;
};
using Conversations = PagedListState<ConversationsPage>;
extern const PagedList<ConversationsPage, bool> conversationsProvider;  // the archived ones, or all others
extern const Provider<bool> archivedViewProvider;                       // which of them the list shows
void reloadConversations(const Providers& providers);
std::optional<ConversationModel> listedConversation(const Providers& providers, qint64 id);  // as far as it is known

extern const Loader<ConversationDetail, qint64> conversationDetailProvider;

// The messages of a conversation. The service takes those that are loaded for read. So they are only loaded again while
// somebody has the end of the conversation in sight, which the screens tell here, once for each that shows it.
using Messages = PagedListState<PageModel<MessageModel>>;
extern const PagedList<PageModel<MessageModel>, qint64> messagesProvider;
extern const Provider<std::multiset<qint64>> readConversationsProvider;

// Begun by the service when there is none yet; it may have none.
extern const Loader<std::optional<qint64>> supportConversationProvider;

// --- They fail with ApiException

// With somebody, about a listing if one is given: the one there is, or else a new one. Asked again it is the same.
Task<qint64> conversationWith(Providers providers, qint64 user, std::optional<qint64> listing);

struct MessageEntry {
    QString text;  // with a file, what is said about it
    std::optional<FormPart> file;
    DateTime begun;  // when the user sent it first

    QString type() const;  // as the service calls it
};
// For what waits and fails, see unsent_messages.h. `likeness` tells whether one that is found there is this one.
Task<MessageModel> sendMessage(Providers providers, qint64 conversation, MessageEntry entry,
                               std::function<Likeness(const MessageModel& found)> likeness);
bool isAlike(const MessageEntry& entry, const MessageModel& found);
Task<void> deleteMessage(Providers providers, qint64 conversation, MessageModel message);  // for both sides

Task<void> setArchived(Providers providers, qint64 conversation, bool isArchived);
Task<void> setPinned(Providers providers, qint64 conversation, bool isPinned);
