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
    if (notification.account != call.account->id) throw Refusal{404, "Cette notification n’existe pas."};
    if (!notification.read) notification.read = now();
    return done("Lue.");
}

Answer readAllNotifications(Call& call) {
    for (Notification& notification : call.world.notifications)
        if (notification.account == call.account->id && !notification.read) notification.read = now();
    return done("Tout est lu.");
}

// --- conversations

Json partnerOf(const Conversation& conversation) {
    return Json::array({{{"id", conversation.partner},
                         {"nom", conversation.partnerName},
                         {"boutique", orNull(conversation.partnerShop)},
                         {"telephone", orNull(conversation.partnerPhone)},
                         {"ville", "Dakar"},
                         {"photo", nullptr},
                         {"est_verifie", conversation.isSupport}}});
}

Json conversationJson(const Conversation* conversation) {
    const auto& messages = conversation->messages;
    return {{"id", conversation->id},
            {"interlocuteurs", partnerOf(*conversation)},
            {"dernier_message", messages.empty() ? Json() : Json(messages.back().text)},
            {"dernier_message_a", messages.empty() ? Json() : moment(messages.back().created)},
            {"non_lus", conversation->unread()},
            {"epingle", conversation->isPinned},
            {"archive", conversation->isArchived},
            {"est_support", conversation->isSupport},
            {"publication", conversation->listing}};
}

Json messageJson(const Message* message) {
    return {{"id", message->id},
            {"de_moi", message->isOwn},
            {"type", message->type},
            {"contenu", orNull(message->text)},
            {"fichier", orNull(message->file)},
            {"montant_propose", message->offer ? Json(*message->offer) : Json()},
            {"created_at", moment(message->created)},
            {"lu_a", message->read ? moment(*message->read) : Json()}};
}

// Pinned ones first, then the latest.
Answer listConversations(Call& call) {
    std::vector<const Conversation*> found;
    int unread = 0;
    for (const Conversation& conversation : call.world.conversations) {
        if (conversation.account != call.account->id) continue;
        unread += conversation.unread();
        if (conversation.isArchived == call.isSet("archivees")) found.push_back(&conversation);
    }
    const auto isLater = [](const Conversation* a, const Conversation* b) {
        if (a->messages.empty() || b->messages.empty()) return a->messages.empty() && !b->messages.empty();
        return b->messages.back().created.isBefore(a->messages.back().created);
    };
    std::stable_sort(found.begin(), found.end(), [&](const Conversation* a, const Conversation* b) {
        return a->isPinned != b->isPinned ? a->isPinned : isLater(a, b);
    });
    return data({{"conversations", pageOf(call, found, conversationJson).flat()}, {"non_lus", unread}});
}

Conversation& ownConversation(Call& call) {
    Conversation& conversation = named(call, call.world.conversations);
    if (conversation.account != call.account->id) throw Refusal{403, "Cette conversation n’est pas la vôtre."};
    return conversation;
}

Answer showConversation(Call& call) { return data(conversationJson(&ownConversation(call))); }

// To list them is to read them.
Answer listMessages(Call& call) {
    std::vector<const Message*> found;
    auto& messages = ownConversation(call).messages;
    for (auto message = messages.rbegin(); message != messages.rend(); ++message) {
        if (!message->isOwn && !message->read) message->read = now();
        found.push_back(&*message);
    }
    return data(pageOf(call, found, messageJson, 50).flat());
}

Answer addMessage(Call& call) {
    Form form{call};
    Message message{call.world.newId(), true, form.text("contenu", 5000), now()};
    const Json file = jsonAt(call.request.body, "fichier");
    if (!file.is_null()) {
        message.type = jsonText(file["type"]).startsWith("image/") ? "image" : "fichier";
        message.file = QString("/storage/messages/%1/%2").arg(message.id).arg(jsonText(file["nom"]));
        call.world.files[message.file] = call.request.files["fichier"];
    } else if (message.text.isEmpty()) {
        form.refuse("contenu", "Écrivez un message.");
    }
    form.finish();
    ownConversation(call).messages.push_back(message);
    return created("Message envoyé.", messageJson(&message));
}

Answer deleteMessage(Call& call) {
    for (Conversation& conversation : call.world.conversations)
        if (conversation.account == call.account->id)
            if (std::erase_if(conversation.messages,
                              [&](const Message& message) { return message.isOwn && message.id == call.id(); }))
                return done("Message supprimé.");
    throw Refusal{404, "Ce message n’existe plus."};
}

Answer turnArchived(Call& call) {
    Conversation& conversation = ownConversation(call);
    conversation.isArchived = !conversation.isArchived;
    return done("C’est fait.");
}

Answer turnPinned(Call& call) {
    Conversation& conversation = ownConversation(call);
    conversation.isPinned = !conversation.isPinned;
    return done("C’est fait.");
}

// The one there is, or else a new one.
Conversation& conversationWith(Call& call, const Conversation& wanted) {
    auto& all = call.world.conversations;
    for (Conversation& known : all)
        if (known.account == call.account->id && known.partner == wanted.partner) return known;
    return all.emplace_back(wanted);
}

Answer openSupport(Call& call) {
    Conversation support{call.world.newId(), call.account->id, 3, "Équipe Tolvi"};
    support.isSupport = true;
    return data(conversationJson(&conversationWith(call, support)));
}

Answer startConversation(Call& call) {
    Form form{call};
    const Account* partner = find(call.world.accounts, form.id("destinataire_id").value_or(0));
    if (!partner) form.refuse("destinataire_id", "Ce compte n’existe pas.");
    form.finish();
    return data(conversationJson(&conversationWith(
        call, {call.world.newId(), call.account->id, partner->id, partner->name, {}, partner->phone})));
}

// --- other professionals

Answer report(Call& call) {
    Form form{call};
    call.world.reports.push_back({call.account->id, form.id("utilisateur_id").value_or(0), form.requiredText("motif")});
    form.finish();
    return done("Signalement reçu.");
}

Answer block(Call& call) {
    call.world.blocks.emplace_back(call.account->id, Form{call}.id("utilisateur_id").value_or(0));
    return done("Compte bloqué.");
}

}  // namespace

const Routes messageRoutes{
    {"GET /notifications", listNotifications, Access::SignedIn},
    {"POST /notifications/:id/lue", readNotification, Access::SignedIn},
    {"POST /notifications/tout-lu", readAllNotifications, Access::SignedIn},
    {"GET /messagerie/conversations", listConversations, Access::SignedIn},
    {"POST /messagerie/conversations", startConversation, Access::SignedIn},
    {"GET /messagerie/conversations/:id", showConversation, Access::SignedIn},
    {"GET /messagerie/conversations/:id/messages", listMessages, Access::SignedIn},
    {"POST /messagerie/conversations/:id/messages", addMessage, Access::SignedIn},
    {"POST /messagerie/conversations/:id/archiver", turnArchived, Access::SignedIn},
    {"POST /messagerie/conversations/:id/epingler", turnPinned, Access::SignedIn},
    {"POST /messagerie/support", openSupport, Access::SignedIn},
    {"DELETE /messagerie/messages/:id", deleteMessage, Access::SignedIn},
    {"POST /communaute/signalements", report, Access::SignedIn},
    {"POST /communaute/blocages", block, Access::SignedIn},
};

}  // namespace server
