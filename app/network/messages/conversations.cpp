#include "app/network/messages/conversations.h"

#include "engine/views/view.h"

Task<void> openConversation(Context, qint64, QString) { co_return; }
Task<void> openConversationWith(Context, qint64, QString) { co_return; }
