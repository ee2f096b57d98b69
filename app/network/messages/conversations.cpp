#include "app/network/messages/conversations.h"

#include "app/core/navigation.h"
#include "app/kit/screen_state.h"
#include "app/kit/toast.h"
#include "app/network/messages/conversation_screen.h"
#include "app/network/services/conversations.h"

Task<void> openConversation(Context from, qint64 id, QString title) {
    co_await pushPage(from, ConversationScreen{.id = id, .title = title});
    reloadConversations(from);
}

Task<void> openConversationWith(Context from, qint64 user, QString title) {
    std::optional<qint64> id;
    QString failure = "La conversation n'a pas pu être ouverte.";
    try {
        id = co_await startConversation(from, user);
    } catch (...) {
        failure = failureMessage(std::current_exception(), failure);
    }
    if (!from.isShown()) co_return;
    if (id)
        co_await openConversation(from, *id, title);
    else
        showToast(from, {.title = failure, .isFailure = true});
}
