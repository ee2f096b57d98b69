#pragma once

#include "app/core/api_client.h"
#include "app/records/messages.h"

// Messages between professionals, and with the support. The service sorts: pinned conversations first, then the latest;
// messages from the newest on.

// One answer tells the list and how much is unread in all, so that the marks agree everywhere.
struct Conversations {
    std::vector<ConversationModel> all;
    qint64 unread = 0;

    const ConversationModel* find(qint64 id) const;
    const ConversationModel* support() const;
    bool operator==(const Conversations&) const = default;
};
extern const Loader<Conversations, bool> conversationsProvider;  // the archived ones, or all others
extern const Provider<bool> archivedViewProvider;                // which of them the list shows
void reloadConversations(const Providers& providers);
std::optional<ConversationModel> listedConversation(const Providers& providers, qint64 id);  // as far as it is known

extern const Loader<ConversationDetail, qint64> conversationDetailProvider;
extern const Loader<std::vector<MessageModel>, qint64> messagesProvider;  // by conversation

// Begun by the service when there is none yet; it may have none.
extern const Loader<std::optional<qint64>> supportConversationProvider;

// --- They fail with ApiException

// With somebody, about a listing if one is given: the one there is, or else a new one. Asked again it is the same.
Task<qint64> conversationWith(Providers providers, qint64 user, std::optional<qint64> listing);

struct MessageEntry {
    QString text;  // with a file, what is said about it
    std::optional<FormPart> file;
    DateTime begun;  // when it was begun to be written
};
Task<void> sendMessage(Providers providers, qint64 conversation, MessageEntry entry);
Task<void> deleteMessage(Providers providers, qint64 conversation, MessageModel message);  // for both sides

Task<void> setArchived(Providers providers, qint64 conversation, bool isArchived);
Task<void> setPinned(Providers providers, qint64 conversation, bool isPinned);
