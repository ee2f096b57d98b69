/*
 * Lists and marks notifications, and keeps conversations between accounts as well as with support.
 * A talk between two accounts is stored as two conversations, one owned by each side, whose copies
 * of a message share an id but have isOwn turned round. addMessage writes to the sender's side and
 * deliver carries the message to the other, while reading and deleting reach both copies through
 * the shared id. Handlers that work on one conversation get it from ownConversation, which turns
 * away anyone but its owner.
 */
#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// An account's notifications and conversations.
namespace server {

namespace {

Answer listNotifications(Call& call) {
    std::vector<const Notification*> found;
    // Goes backwards through the list, so that those added last come first.
    for (auto notification = call.world.notifications.rbegin(); notification != call.world.notifications.rend();
         ++notification)
        if (notification->account == call.account->id) found.push_back(&*notification);
    // Counted before paging, so the figure covers all of the account's notifications and not just
    // the page shown.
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
    // Another account's notification is answered as if it did not exist.
    if (notification.account != call.account->id) throw Refusal{404, "Cette notification n’existe pas."};
    // Reading it again keeps the time of the first reading.
    if (!notification.read) notification.read = now();
    return done("Lue.");
}

Answer readAllNotifications(Call& call) {
    // Those already read keep their earlier time, and other accounts' notifications are left
    // alone.
    for (Notification& notification : call.world.notifications)
        if (notification.account == call.account->id && !notification.read) notification.read = now();
    return done("Tout est lu.");
}

// --- conversations

Json partnerOf(const Conversation& conversation) {
    // A list that holds exactly one partner. The verified mark is given to support alone, and the
    // town is the same for everyone.
    return Json::array({{{"id", conversation.partner},
                         {"nom", conversation.partnerName},
                         {"boutique", orNull(conversation.partnerShop)},
                         {"telephone", orNull(conversation.partnerPhone)},
                         {"ville", "Dakar"},
                         {"photo", nullptr},
                         {"est_verifie", conversation.isSupport}}});
}

Json listingOf(const Call& call, const Conversation& conversation) {
    const Listing* listing = find(call.world.listings, conversation.listing);
    // A conversation that is about no listing, or about one that is gone, gets null here.
    if (!listing) return {};
    Json told = listingJson(call.world, *listing, call.account->id);
    told["photo"] = listing->photos.empty() ? Json() : Json(listing->photos.front().second);  // the short form's
    return told;
}

// A file without words is told by its kind.
QString wordsOf(const Message& message) {
    if (!message.text.isEmpty()) return message.text;
    // addMessage stores "image", "audio" or "fichier" as the type of a file, and the last of these
    // ends up as "Document".
    return message.type == "audio" ? "Vocal" : message.type == "image" ? "Photo" : "Document";
}

Json conversationJson(const Call& call, const Conversation* conversation) {
    // Messages are kept oldest first, so the last one stands at the back. A conversation with none
    // has null for both its words and its time.
    const auto& messages = conversation->messages;
    return {{"id", conversation->id},
            {"interlocuteurs", partnerOf(*conversation)},
            {"dernier_message", messages.empty() ? Json() : Json(wordsOf(messages.back()))},
            {"dernier_message_a", messages.empty() ? Json() : moment(messages.back().created)},
            {"non_lus", conversation->unread()},
            {"epingle", conversation->isPinned},
            {"archive", conversation->isArchived},
            {"est_support", conversation->isSupport},
            {"publication", listingOf(call, *conversation)}};
}

// Whether a message is the reader's own differs between the two copies, so it must be told from
// the copy in the caller's conversation.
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
        // Added up before the archive test, so the total includes unread messages in conversations
        // that this answer leaves out.
        unread += conversation.unread();
        // The answer holds either the archived conversations or the others, never both.
        if (conversation.isArchived == call.isSet("archivees")) found.push_back(&conversation);
    }
    // A conversation without messages counts as later than any that has some, so one just begun
    // shows at the top. Two empty ones are equal, with neither before the other, as the sort
    // requires.
    const auto isLater = [](const Conversation* a, const Conversation* b) {
        if (a->messages.empty() || b->messages.empty()) return a->messages.empty() && !b->messages.empty();
        return b->messages.back().created.isBefore(a->messages.back().created);
    };
    // Being pinned outweighs time: a pinned talk from last week stands before an unpinned one from
    // today. Time decides only between two pinned or two unpinned ones.
    std::stable_sort(found.begin(), found.end(), [&](const Conversation* a, const Conversation* b) {
        return a->isPinned != b->isPinned ? a->isPinned : isLater(a, b);
    });
    const auto told = [&](const Conversation* conversation) { return conversationJson(call, conversation); };
    return data({{"conversations", pageOf(call, found, told).flat()}, {"non_lus", unread}});
}

// The reference points into world.conversations, so changes through it are lasting. It should not
// be used once something has been added to that list, which may move its elements.
Conversation& ownConversation(Call& call) {
    Conversation& conversation = named(call, call.world.conversations);
    if (conversation.account != call.account->id) throw Refusal{403, "Cette conversation n’est pas la vôtre."};
    return conversation;
}

Answer showConversation(Call& call) { return data(conversationJson(call, &ownConversation(call))); }

// The same talk as its other side knows it, when that one has an account here.
Conversation* otherSideOf(World& world, const Conversation& conversation) {
    // The other side is the conversation with account and partner swapped: for account 5 talking
    // to 8, the one that 8 owns with 5. A support conversation has no such counterpart.
    for (Conversation& other : world.conversations)
        if (other.account == conversation.partner && other.partner == conversation.account && !conversation.isSupport)
            return &other;
    return nullptr;
}

// Finds the message by id, so it works on either side's copy. A message already read keeps its
// first time.
void noteRead(Conversation& conversation, Id id) {
    for (Message& message : conversation.messages)
        if (message.id == id && !message.read) message.read = now();
}

// To list them is to read them, which the other side sees.
Answer listMessages(Call& call) {
    // All received messages are marked, not only those on the page asked for, and before the rows
    // are made, so the answer already shows them as read.
    Conversation& conversation = ownConversation(call);
    Conversation* other = otherSideOf(call.world, conversation);
    std::vector<const Message*> found;
    for (auto message = conversation.messages.rbegin(); message != conversation.messages.rend(); ++message) {
        if (!message->isOwn) noteRead(conversation, message->id);
        // Marking the sender's copy is what lets the sender see that the message was read. When
        // there is no other side, only the caller's copy is marked.
        if (!message->isOwn && other) noteRead(*other, message->id);
        found.push_back(&*message);
    }
    return data(pageOf(call, found, messageJson, 50).flat());
}

// A receiver without that conversation gets all of it. One who has blocked the sender gets nothing.
void deliver(World& world, const Conversation& from, const Message& message) {
    // Blocks are pairs of who blocks and who is blocked, so this asks whether the receiver has
    // blocked the sender. The sender gets no sign of it and keeps the message on their own side.
    const Account* receiver = find(world.accounts, from.partner);
    if (!receiver || from.isSupport || world.blocks.contains({from.partner, from.account})) return;
    // Works on a copy in which only isOwn is turned. The id has to stay the same, since noteRead
    // and deleteMessage use it to find both copies.
    const auto received = [](Message message) {
        message.isOwn = !message.isOwn;
        return message;
    };
    // A receiver who already has the conversation gets just the new message.
    if (Conversation* known = otherSideOf(world, from)) return known->messages.push_back(received(message));
    const Account& sender = *find(world.accounts, from.account);
    // The same talk from the receiver's side: the receiver becomes its account and the sender its
    // partner.
    Conversation begun{world.newId(), receiver->id, sender.id, sender.name, {}, sender.phone};
    begun.listing = from.listing;
    // The sender's conversation must already hold the new message, as it is not added separately
    // here.
    std::ranges::transform(from.messages, std::back_inserter(begun.messages), received);
    world.conversations.push_back(std::move(begun));
}

Answer addMessage(Call& call) {
    Form form{call};
    Message message{call.world.newId(), true, form.text("contenu", 5000), now()};
    const Json file = jsonAt(call.request.body, "fichier");
    if (!file.is_null()) {
        // The kind is the part before the slash: "image/png" gives "image", while
        // "application/pdf" is neither image nor audio and becomes "fichier".
        const QString kind = jsonText(file["type"]).section('/', 0, 0);
        message.type = kind == "image" || kind == "audio" ? kind : "fichier";
        // The message id in the path keeps files of the same name in different messages apart.
        message.file = QString("/storage/messages/%1/%2").arg(message.id).arg(jsonText(file["nom"]));
        call.world.files[message.file] = call.request.files["fichier"];
    } else if (message.text.isEmpty()) {
        // Words may be missing only when a file comes along.
        form.refuse("contenu", "Écrivez un message.");
    }
    form.finish();
    Conversation& conversation = ownConversation(call);
    // The message is added before deliver runs, because a receiver without the conversation is
    // given the sender's whole list.
    conversation.messages.push_back(message);
    // deliver gets a copy, as it may add to the list that the reference points into. For the same
    // reason the reference is not used afterwards and the answer is made from the local message.
    deliver(call.world, Conversation{conversation}, message);
    return created("Message envoyé.", messageJson(&message));
}

Answer deleteMessage(Call& call) {
    const auto isMeant = [&](const Message& message) { return message.id == call.id(); };
    for (Conversation& conversation : call.world.conversations) {
        const auto found = std::ranges::find_if(conversation.messages, isMeant);
        // Only the sender can delete: the message has to be marked as own in a conversation of the
        // caller. A received message is therefore answered as if it no longer existed.
        if (conversation.account != call.account->id || found == conversation.messages.end() || !found->isOwn) continue;
        // Removes the message by id from all conversations, so it disappears for the receiver too.
        // Since this invalidates the iterator found above, the method returns right after.
        for (Conversation& each : call.world.conversations) std::erase_if(each.messages, isMeant);
        return done("Message supprimé.");
    }
    throw Refusal{404, "Ce message n’existe plus."};
}

Answer turnArchived(Call& call) {
    Conversation& conversation = ownConversation(call);
    // The same request archives and brings back. Only the caller's side changes, as the partner
    // has a conversation of their own.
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
    // There is one conversation for each account and partner, whatever the listing. Asking again
    // about another listing moves the known talk to that listing, and asking without one leaves
    // the former in place. The id already drawn for the wanted conversation then goes unused.
    for (Conversation& known : all)
        if (known.account == call.account->id && known.partner == wanted.partner) {
            if (wanted.listing) known.listing = wanted.listing;
            return known;
        }
    return all.emplace_back(wanted);
}

Answer openSupport(Call& call) {
    Conversation support{call.world.newId(), call.account->id, 3, "Équipe Tolvi"};
    // This mark keeps deliver and otherSideOf from looking for a second side.
    support.isSupport = true;
    return data(conversationJson(call, &conversationWith(call, support)));
}

Answer startConversation(Call& call) {
    Form form{call};
    const Account* partner = find(call.world.accounts, form.id("destinataire_id").value_or(0));
    if (!partner) form.refuse("destinataire_id", "Ce compte n’existe pas.");
    // Must not return after a refusal, because the partner is dereferenced on the next line.
    form.finish();
    Conversation wanted{call.world.newId(), call.account->id, partner->id, partner->name, {}, partner->phone};
    // Only the caller's side is created here. The partner sees nothing until the first message,
    // when deliver makes their side.
    wanted.listing = form.id("publication_id");
    return data(conversationJson(call, &conversationWith(call, wanted)));
}

// --- other professionals

Answer report(Call& call) {
    Form form{call};
    const MaybeId user = form.id("utilisateur_id"), listing = form.id("publication_id");
    // When both a user and a listing are given, the report is about the user. It is stored only
    // after the form has been accepted.
    const Report report{call.account->id, user ? *user : listing.value_or(0), form.requiredText("motif"),
                        form.text("description", 1000)};
    form.finish();
    call.world.reports.push_back(report);
    return done("Signalement reçu.");
}

Answer block(Call& call) {
    // Stored as who blocks, then who is blocked, the order in which deliver looks it up.
    call.world.blocks.insert({call.account->id, Form{call}.id("utilisateur_id").value_or(0)});
    return done("Compte bloqué.");
}

}  // namespace

// Being signed in is enough for these, as the handlers use call.account and never call.shop.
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
