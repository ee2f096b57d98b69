/*
 * Loads conversations and their messages, and writes changes to them. The lists and threads live
 * in paged providers; loading again fetches the first page and joins it with what was loaded
 * below. A write goes to the service first, then alters the loaded records so that the change
 * shows at once, and then has both conversation lists loaded again. Since an answer can get lost,
 * sending and marking come with a way to look up whether the change has already happened. Marks
 * under way are kept in a provider of their own, so that one mark is not reversed twice.
 */
#include "app/network/services/conversations.h"

#include <QCryptographicHash>

#include "app/core/offline_cache.h"
#include "app/core/session_store.h"
#include "app/kit/text_format.h"

namespace {

constexpr auto conversationsPath = "/messagerie/conversations";

ApiClient client(const Providers& providers) { return ApiClient{providers}.outsideShopData(); }

QString pathOf(qint64 conversation) { return QString{"%1/%2"}.arg(conversationsPath).arg(conversation); }
QString messagesPath(qint64 conversation) { return pathOf(conversation) + "/messages"; }

// Defaults are left out: the first page of the unarchived list gives an empty object, page 3 of
// the archived one gives both keys.
Json queryFor(bool areArchived, qint64 page) {
    Json query = Json::object();
    if (areArchived) query["archivees"] = true;
    if (page > 1) query["page"] = page;
    return query;
}

ConversationsPage readConversations(const Json& answer, bool areArchived, qint64 number) {
    const Json& data = jsonAt(answer, "data");
    ConversationsPage page{pageIn<ConversationModel>(jsonAt(data, "conversations"), number),
                           looseWholeNumber(jsonAt(data, "non_lus")).value_or(0)};
    // Conversations that belong in the other list are dropped, so a page can hold fewer elements
    // than the answer. `isMarked` relies on this: what it finds does stand in the list it asked
    // for.
    std::erase_if(page.elements, [=](const ConversationModel& each) { return each.archive != areArchived; });
    return page;
}

Task<ConversationsPage> fetchConversations(Providers providers, bool areArchived, qint64 number) {
    const Json answer = co_await client(providers).getJson(conversationsPath, queryFor(areArchived, number));
    co_return readConversations(answer, areArchived, number);
}

// Pinned ones first, then the latest.
std::pair<bool, qint64> orderOf(const ConversationModel& each) {
    // Pairs compare by their first part, so a pinned conversation outranks an unpinned one however
    // old it is. One without a message counts as 0 and comes last among its equals.
    return {each.epingle, each.dernierMessageA ? each.dernierMessageA->microseconds() : 0};
}

Json pageQuery(qint64 page) { return page > 1 ? Json{{"page", page}} : Json::object(); }

Task<PageModel<MessageModel>> fetchMessages(Providers providers, qint64 conversation, qint64 number) {
    const Json answer = co_await client(providers).getJson(messagesPath(conversation), pageQuery(number));
    co_return pageIn<MessageModel>(jsonAt(answer, "data"), number);
}

Task<Conversations> loadConversations(Ref ref, bool areArchived) {
    ref.watch(apiClientProvider);
    Conversations conversations{co_await fetchConversations(ref, areArchived, 1)};
    // Only the first page was fetched. The pages loaded earlier are joined to it by `orderOf`,
    // which has to agree with the order of the service.
    keepWhatIsBelow(conversations, ref, conversationsProvider, areArchived, orderOf);
    co_return conversations;
}

}  // namespace

const PagedList<ConversationsPage, bool> conversationsProvider{{loadConversations}, fetchConversations, restNotLoaded};

// Watching the client brings the view back to the unarchived list whenever the client changes.
const Provider<bool> archivedViewProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    return false;
}};

void reloadConversations(const Providers& providers) {
    for (const bool areArchived : {false, true}) providers.invalidate(conversationsProvider, areArchived);
}

// Looks only at what is loaded and starts no request. An empty result can therefore mean that the
// lists are not loaded yet, not just that there is no such conversation.
std::optional<ConversationModel> listedConversation(const Providers& providers, qint64 id) {
    const bool shown = providers.read(archivedViewProvider);  // the list that is shown is the newer one
    for (const bool areArchived : {shown, !shown}) {
        const auto* list = providers.peek(conversationsProvider, areArchived);
        if (!list || !list->hasData()) continue;
        const auto listed = std::ranges::find(*(*list)->all, id, &ConversationModel::id);
        if (listed != (*list)->all->end()) return *listed;
    }
    return std::nullopt;
}

const Loader<ConversationDetail, qint64> conversationDetailProvider{[](Ref ref, qint64 id) -> Task<ConversationDetail> {
    const ApiClient client = ref.watch(apiClientProvider);
    co_return readConversationDetail(jsonAt(co_await client.getJson(pathOf(id)), "data"));
}};

// A multiset, because two screens can show the same conversation: when one leaves, the other's
// entry must remain. Take out a single iterator then, since erasing by value would remove the
// entries of both.
const Provider<std::multiset<qint64>> readConversationsProvider{[](Ref&) { return std::multiset<qint64>{}; }};

static Task<Messages> loadMessages(Ref ref, qint64 conversation) {
    ref.watch(apiClientProvider);
    const auto* last = ref.peek(messagesProvider, conversation);
    // Asking for the messages marks them as read, so with nobody looking the old thread is
    // returned unchanged. A thread without data is fetched all the same.
    if (last && last->hasData() && !ref.read(readConversationsProvider).contains(conversation)) co_return **last;
    Messages messages{co_await fetchMessages(ref, conversation, 1)};
    // Looked up again after the wait, as the thread may have changed meanwhile. Without a line the
    // fetched page can come from the disk, and then the thread in memory wins.
    const auto* known = ref.peek(messagesProvider, conversation);  // what is kept for times without a line is older
    if (known && known->hasData() && ref.read(offlineStateProvider).isOffline) co_return **known;
    keepWhatIsBelow(messages, ref, messagesProvider, conversation, &MessageModel::id);
    co_return messages;
}

const PagedList<PageModel<MessageModel>, qint64> messagesProvider{{loadMessages}, fetchMessages, restNotLoaded};

static std::optional<qint64> idIn(const Json& answer) { return looseWholeNumber(jsonAt(jsonAt(answer, "data"), "id")); }

const Loader<std::optional<qint64>> supportConversationProvider{[](Ref ref) -> Task<std::optional<qint64>> {
    ref.watch(sessionRevisionProvider);  // it needs no loading again, since the support's conversation stays the same
    const Json answer = co_await ApiClient{ref}.outsideShopData().post("/messagerie/support");
    // A conversation in which nobody takes part on the other side counts as none, even if the
    // answer gives it an identifier.
    const bool isAnswered = !objectsIn(jsonAt(jsonAt(answer, "data"), "interlocuteurs")).empty();
    co_return isAnswered ? idIn(answer) : std::nullopt;
}};

Task<qint64> conversationWith(Providers providers, qint64 user, std::optional<qint64> listing) {
    Json body = {{"destinataire_id", user}};
    if (listing) body["publication_id"] = *listing;
    const Json answer = co_await client(providers).post(conversationsPath, body);
    const auto id = idIn(answer);
    // The caller needs the identifier to open the conversation, so an answer without one is a
    // failure. The lists are loaded again only after this check, since the conversation may be new
    // in them.
    if (!id) throw JsonFailure{"the conversation has no identifier"};
    reloadConversations(providers);
    co_return *id;
}

// --- messages

QString MessageEntry::type() const {
    if (!file) return "texte";
    // The part before the slash decides: "image/jpeg" gives "image", while "application/pdf" is
    // neither image nor audio and becomes "fichier".
    const QString kind = file->contentType.section('/', 0, 0);
    return kind == u"image" || kind == u"audio" ? kind : "fichier";
}

namespace {

// Serves to find out whether a message has arrived, so it asks for a fresh answer: one kept from
// before the sending could not contain it.
Task<std::vector<MessageModel>> latestNow(Providers providers, qint64 conversation) {
    const Json answer = co_await client(providers).getFresh(messagesPath(conversation));
    co_return pageIn<MessageModel>(jsonAt(answer, "data"), 1).elements;
}

Task<Json> post(Providers providers, QString path, MessageEntry entry) {
    if (!entry.file) co_return co_await client(providers).post(path, {{"type", "texte"}, {"contenu", entry.text}});
    std::vector<FormPart> form;
    if (!entry.text.isEmpty()) form.push_back({.key = "contenu", .text = entry.text});
    // The file has to be the last part added, because the next line names it through
    // `form.back()`. It is a copy, so the entry keeps its own key.
    form.push_back(*entry.file);
    form.back().key = "fichier";
    co_return co_await client(providers).postMultipart(path, std::move(form));
}

// The message that was sent. What the answer doesn't tell of it is taken from what was typed.
Task<MessageModel> sent(Providers providers, QString path, MessageEntry entry) {
    const Json answer = co_await post(providers, path, entry);
    // Stands in when the answer gives no identifier. `showInThread` then has the thread loaded
    // again to get the full record.
    MessageModel message{.type = entry.type(), .contenu = entry.text, .createdAt = now()};
    if (idIn(answer)) message = readRecord<MessageModel>(jsonAt(answer, "data"));
    message.deMoi = true;
    co_return message;
}

// The newest message in the loaded thread, unless that thread is old.
std::optional<qint64> newestKnown(const Providers& providers, qint64 conversation) {
    const auto* thread = providers.peek(messagesProvider, conversation);
    const bool isNew = thread && thread->hasData() && !thread->isLoading && !thread->hasFailed();
    if (!isNew || providers.read(offlineStateProvider).isOffline) return std::nullopt;
    const auto& all = *(*thread)->all;
    // An empty thread gives 0 and not an empty value: it is known to hold nothing, so whatever is
    // found later is newer. With the identifiers 41, 57 and 52 the result is 57.
    return all.empty() ? 0 : std::ranges::max(all, {}, &MessageModel::id).id;  // they only grow
}

// Each message is looked for by what it says, whatever became of the others. The name is kept on disk, where nobody is
// to read it. Files say little of themselves, so they are told apart by when they were chosen.
QString keyOf(const QString& path, const MessageEntry& entry) {
    const QString chosen = entry.file ? " " + entry.begun.iso() : QString{};
    const QString content = entry.type() + ' ' + entry.text + chosen;
    // The path keeps the same words in two conversations apart. In one conversation the same text
    // without a file gives the same key each time.
    return path + ' ' + QCryptographicHash::hash(content.toUtf8(), QCryptographicHash::Sha256).toHex();
}

// The answer has told all of it, so the thread needn't be loaded again for it.
void showInThread(const Providers& providers, qint64 conversation, const MessageModel& message) {
    const auto* known = providers.peek(messagesProvider, conversation);
    if (!known || !known->hasData()) return;
    // A load under way may have been answered before the message was there, and would then bring a
    // thread without it. So the thread counts as complete only if nothing is loading and the
    // message has an identifier.
    const bool isKnown = !known->isLoading && message.id;
    Messages thread = **known;
    // A load may have brought the message already, and it must not stand there twice. Otherwise it
    // goes to the front, where the newest is.
    const bool isThere =
        message.id && std::ranges::find(*thread.all, message.id, &MessageModel::id) != thread.all->end();
    if (!isThere) thread.changeRecords([&message](auto& all) { all.insert(all.begin(), message); });
    // The message is set first and the reload asked for afterwards, so it is in sight while the
    // thread loads.
    providers.setData(messagesProvider, conversation, std::move(thread));
    if (!isKnown) providers.invalidate(messagesProvider, conversation);
}

}  // namespace

bool isAlike(const MessageEntry& entry, const MessageModel& found) {
    // Runs of spaces and line breaks count as one space, and those at the ends don't count. Of a
    // file only its type and the text beside it are compared.
    return found.deMoi && found.type == entry.type() && found.contenu.simplified() == entry.text.simplified();
}

Task<MessageModel> sendMessage(Providers providers, qint64 conversation, MessageEntry entry,
                               std::function<Likeness(const MessageModel& found)> likeness) {
    const QString path = messagesPath(conversation);
    // `latestBefore` is worked out here, before anything is sent, so it tells the state without
    // this message. The functions hold copies of the entry and the path, as they run later.
    const MessageModel message = co_await recordOnce<MessageModel>(
        providers, {.path = path,
                    .likeness = likeness,
                    .text = [](const MessageModel& found) { return found.contenu + clockSuffix(found.createdAt); },
                    .begun = entry.begun,
                    .send = [=] { return sent(providers, path, entry); },
                    .latest = [=] { return latestNow(providers, conversation); },
                    .key = keyOf(path, entry),
                    .latestBefore = newestKnown(providers, conversation)});
    showInThread(providers, conversation, message);
    reloadConversations(providers);
    co_return message;
}

Task<void> deleteMessage(Providers providers, qint64 conversation, MessageModel message) {
    // If this fails, the exception leaves the function before the thread is touched, and the
    // message stays in sight.
    co_await changeOnce(providers, {"DELETE", QString{"/messagerie/messages/%1"}.arg(message.id), {}, true});
    showChange(providers, messagesProvider, conversation, [&message](Messages& thread) {
        thread.changeRecords(
            [id = message.id](auto& all) { std::erase_if(all, [id](const auto& each) { return each.id == id; }); });
    });
    reloadConversations(providers);
}

// --- what is kept where

namespace {

// The service can only reverse a mark. So the present state is looked up first, since another device may have changed
// it already.
struct Mark {
    qint64 conversation;
    const char* name;  // the mark's name in the path
    bool isSet;
    bool areArchived;  // tells in which list the conversation stands once the mark is set
    bool ConversationModel::*mark;

    QString path() const { return pathOf(conversation) + '/' + name; }
};

Task<bool> isMarked(Providers providers, Mark mark) {
    for (qint64 page = 1;; ++page) {
        const Json answer = co_await client(providers).getFresh(conversationsPath, queryFor(mark.areArchived, page));
        const ConversationsPage listed = readConversations(answer, mark.areArchived, page);
        const auto found = std::ranges::find(listed.elements, mark.conversation, &ConversationModel::id);
        // For archiving, being listed is the answer: a conversation to be archived that still
        // stands in the other list is not found on any archived page, which gives false. For
        // pinning, the flag of the conversation found decides.
        if (found != listed.elements.end()) co_return (*found).*mark.mark == mark.isSet;
        if (page >= listed.dernierePage) co_return false;
    }
}

// Shows the mark in the loaded lists at once.
void showMark(const Providers& providers, const Mark& mark) {
    const auto isMeant = [&mark](const ConversationModel& each) { return each.id == mark.conversation; };
    // The conversation is taken out of the list it leaves, but not put into the one it joins; the
    // reload in `setMark` brings it there. If the second list already has it, its mark is changed
    // in place.
    showChange(providers, conversationsProvider, !mark.areArchived,
               [&](Conversations& list) { list.changeRecords([&](auto& all) { std::erase_if(all, isMeant); }); });
    showChange(providers, conversationsProvider, mark.areArchived, [&](Conversations& list) {
        list.changeRecords([&](auto& all) {
            const auto listed = std::ranges::find_if(all, isMeant);
            if (listed != all.end()) (*listed).*mark.mark = mark.isSet;
        });
    });
}

Task<bool> toggleOnService(Providers providers, Mark mark) {
    // The request reverses the mark, so it is sent only if the mark is not yet as wanted. Sent
    // regardless, it would undo what another device has just done.
    if (!co_await isMarked(providers, mark)) co_await client(providers).post(mark.path());
    co_return true;
}

Task<std::optional<bool>> onceMarked(Providers providers, Mark mark) {
    // Empty rather than false, so that only a mark found as wanted is given out as a finished
    // change.
    co_return co_await isMarked(providers, mark) ? std::optional{true} : std::nullopt;
}

const Provider<std::set<QString>> marksUnderWayProvider{[](Ref&) { return std::set<QString>{}; }};

// The request is the same for setting and for removing a mark. So `key` also tells which of them was wanted, and an
// impatient second tap sends none.
Task<void> setMark(Providers providers, Mark mark) {
    std::set<QString> underWay = providers.read(marksUnderWayProvider);
    // The path names the conversation and the mark but not the wanted state. So archiving and
    // bringing back the same conversation exclude each other, while pinning it can go on beside
    // them.
    if (!underWay.insert(mark.path()).second) co_return;
    providers.set(marksUnderWayProvider, underWay);
    // Runs on failure too, or the mark would stay locked. The set is read anew because others may
    // have begun meanwhile: if A began with {A} and B made it {A, B}, A must leave {B} behind. It
    // is set up only after the check above, so a tap that was turned away frees nothing.
    const auto end = qScopeGuard([&] {
        std::set<QString> left = providers.read(marksUnderWayProvider);
        left.erase(mark.path());
        providers.set(marksUnderWayProvider, left);
    });
    const RecordChange<bool> change{.path = mark.path(),
                                    .send = [=] { return toggleOnService(providers, mark); },
                                    .changed = [=] { return onceMarked(providers, mark); }};
    co_await changeOnce(providers, change);
    showMark(providers, mark);
    reloadConversations(providers);
}

}  // namespace

Task<void> setArchived(Providers providers, qint64 conversation, bool isArchived) {
    // `isArchived` is given twice: as the state wanted and as the list in which the conversation
    // then stands.
    return setMark(std::move(providers),
                   {conversation, "archiver", isArchived, isArchived, &ConversationModel::archive});
}

Task<void> setPinned(Providers providers, qint64 conversation, bool isPinned) {
    // A pin is looked up and shown in the unarchived list, whether it is set or removed.
    return setMark(std::move(providers), {conversation, "epingler", isPinned, false, &ConversationModel::epingle});
}
