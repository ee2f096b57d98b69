#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// What waits for the account: notifications and conversations.
namespace server {

namespace {

Answer listNotifications(Call& call) {
    std::vector<const Notification*> found;
    for (auto notification = call.world.notifications.rbegin(); notification != call.world.notifications.rend();
         ++notification)
        if (notification->account == call.account->id) found.push_back(&*notification);
    const auto unread =
        std::count_if(found.begin(), found.end(), [](const Notification* notification) { return !notification->read; });
    const auto told = [](const Notification* notification) -> Json {
        return {{"id", notification->id},
                {"titre", notification->title},
                {"message", notification->message},
                {"type", notification->type},
                {"source_type", orNull(notification->sourceType)},
                {"source_id", orNull(notification->source)},
                {"date_lecture", notification->read ? moment(*notification->read) : Json()},
                {"created_at", moment(notification->created)}};
    };
    return data({{"notifications", pageOf(call, found, told).flat()}, {"non_lues", unread}});
}

Answer readNotification(Call& call) {
    Notification& notification = named(call, call.world.notifications);
    if (notification.account != call.account->id) throw Refusal{404, "Cette notification n'existe pas."};
    if (!notification.read) notification.read = now();
    return done("Lue.");
}

Answer readAllNotifications(Call& call) {
    for (Notification& notification : call.world.notifications)
        if (notification.account == call.account->id && !notification.read) notification.read = now();
    return done("Tout est lu.");
}

// Pinned ones first, then the latest.
Answer listConversations(Call& call) {
    std::vector<const Conversation*> found;
    int unread = 0;
    for (const Conversation& conversation : call.world.conversations) {
        if (conversation.account != call.account->id) continue;
        unread += conversation.unread;
        if (conversation.isArchived == call.isSet("archivees")) found.push_back(&conversation);
    }
    std::stable_sort(found.begin(), found.end(), [](const Conversation* a, const Conversation* b) {
        if (a->isPinned != b->isPinned) return a->isPinned;
        return b->lastTime.isBefore(a->lastTime);
    });
    const auto told = [](const Conversation* conversation) -> Json {
        return {{"id", conversation->id},
                {"interlocuteurs", Json::array({{{"id", conversation->id + 500},
                                                 {"nom", conversation->partner},
                                                 {"boutique", orNull(conversation->partnerShop)},
                                                 {"ville", "Dakar"},
                                                 {"photo", nullptr},
                                                 {"est_verifie", conversation->isSupport}}})},
                {"dernier_message", conversation->lastMessage},
                {"dernier_message_a", moment(conversation->lastTime)},
                {"non_lus", conversation->unread},
                {"epingle", conversation->isPinned},
                {"archive", conversation->isArchived},
                {"est_support", conversation->isSupport},
                {"publication", nullptr}};
    };
    return data({{"conversations", pageOf(call, found, told).flat()}, {"non_lus", unread}});
}

}  // namespace

const Routes messageRoutes{
    {"GET /notifications", listNotifications, Access::SignedIn},
    {"POST /notifications/:id/lue", readNotification, Access::SignedIn},
    {"POST /notifications/tout-lu", readAllNotifications, Access::SignedIn},
    {"GET /messagerie/conversations", listConversations, Access::SignedIn},
};

}  // namespace server
