/*
 * Opens a conversation as a page of its own and reloads the conversations once that page is
 * closed.
 */
#include "app/network/messages/conversations.h"

#include "app/core/navigation.h"
#include "app/network/messages/conversation_screen.h"
#include "app/network/services/conversations.h"

Task<void> openConversation(Context from, qint64 id, QString title) {
    co_await pushPage(from, ConversationScreen{.id = id, .title = title});
    reloadConversations(from);
}
