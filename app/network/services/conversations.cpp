#include "app/network/services/conversations.h"

#include "app/core/lost_writes.h"
#include "app/core/offline_cache.h"
#include "app/core/paged_list.h"
#include "app/core/session_store.h"
#include "app/kit/text_format.h"
#include "app/records/value.h"

namespace {

constexpr auto conversationsPath = "/messagerie/conversations";

ApiClient client(const Providers& providers) { return ApiClient{providers}.aside(); }

QString pathOf(qint64 conversation) { return QString{"%1/%2"}.arg(conversationsPath).arg(conversation); }
QString messagesPath(qint64 conversation) { return pathOf(conversation) + "/messages"; }

// The service answers with a plain list or with a page that holds one.
std::vector<Json> rowsIn(const Json& told) { return objectsIn(told.is_array() ? told : jsonAt(told, "data")); }

Conversations readConversations(const Json& answer, bool areArchived) {
    const Json& data = jsonAt(answer, "data");
    Conversations conversations{.unread = looseWholeNumber(jsonAt(data, "non_lus")).value_or(0)};
    for (const Json& row : rowsIn(jsonAt(data, "conversations")))
        if (auto each = readRecord<ConversationModel>(row); each.archive == areArchived)
            conversations.all.push_back(std::move(each));
    return conversations;
}

Json queryFor(bool areArchived) { return areArchived ? Json{{"archivees", true}} : Json::object(); }

std::vector<MessageModel> readMessages(const Json& answer) {
    std::vector<MessageModel> messages;
    for (const Json& row : rowsIn(jsonAt(answer, "data"))) messages.push_back(readRecord<MessageModel>(row));
    return messages;
}

const ConversationModel* findBy(const std::vector<ConversationModel>& all, const auto& isWanted) {
    const auto found = std::ranges::find_if(all, isWanted);
    return found == all.end() ? nullptr : &*found;
}

}  // namespace

const ConversationModel* Conversations::find(qint64 id) const {
    return findBy(all, [id](const ConversationModel& each) { return each.id == id; });
}

const ConversationModel* Conversations::support() const {
    return findBy(all, [](const ConversationModel& each) { return each.estSupport; });
}

const Loader<Conversations, bool> conversationsProvider{[](Ref ref, bool areArchived) -> Task<Conversations> {
    const ApiClient client = ref.watch(apiClientProvider);
    co_return readConversations(co_await client.getJson(conversationsPath, queryFor(areArchived)), areArchived);
}};

const Provider<bool> archivedViewProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    return false;
}};

void reloadConversations(const Providers& providers) {
    for (const bool areArchived : {false, true}) providers.invalidate(conversationsProvider, areArchived);
}

std::optional<ConversationModel> listedConversation(const Providers& providers, qint64 id) {
    const bool shown = providers.read(archivedViewProvider);  // the list that is shown is the newer one
    for (const bool areArchived : {shown, !shown}) {
        const auto* list = providers.known(conversationsProvider, areArchived);
        if (const auto* listed = list && list->hasData() ? (*list)->find(id) : nullptr) return *listed;
    }
    return std::nullopt;
}

const Loader<ConversationDetail, qint64> conversationDetailProvider{[](Ref ref, qint64 id) -> Task<ConversationDetail> {
    const ApiClient client = ref.watch(apiClientProvider);
    co_return readConversationDetail(jsonAt(co_await client.getJson(pathOf(id)), "data"));
}};

const Loader<std::vector<MessageModel>, qint64> messagesProvider{
    [](Ref ref, qint64 conversation) -> Task<std::vector<MessageModel>> {
        const ApiClient client = ref.watch(apiClientProvider);
        co_return readMessages(co_await client.getJson(messagesPath(conversation)));
    }};

namespace {

std::optional<qint64> idIn(const Json& answer) { return looseWholeNumber(jsonAt(jsonAt(answer, "data"), "id")); }

}  // namespace

const Loader<std::optional<qint64>> supportConversationProvider{[](Ref ref) -> Task<std::optional<qint64>> {
    ref.watch(sessionRevisionProvider);  // it needs no loading again, since the support's conversation stays the same
    const Json answer = co_await ApiClient{ref}.aside().post("/messagerie/support");
    const bool isAnswered = !objectsIn(jsonAt(jsonAt(answer, "data"), "interlocuteurs")).empty();
    co_return isAnswered ? idIn(answer) : std::nullopt;
}};

Task<qint64> conversationWith(Providers providers, qint64 user, std::optional<qint64> listing) {
    Json body = {{"destinataire_id", user}};
    if (listing) body["publication_id"] = *listing;
    const Json answer = co_await client(providers).post(conversationsPath, body);
    const auto id = idIn(answer);
    if (!id) throw JsonFailure{"the conversation has no identifier"};
    reloadConversations(providers);
    co_return *id;
}

// --- messages

namespace {

Task<std::vector<MessageModel>> messagesNow(Providers providers, qint64 conversation) {
    co_return readMessages(co_await client(providers).getFresh(messagesPath(conversation)));
}

QString typeOf(const MessageEntry& entry) {
    if (!entry.file) return "texte";
    const QString kind = entry.file->contentType.section('/', 0, 0);
    return kind == u"image" || kind == u"audio" ? kind : "fichier";
}

Task<Json> post(Providers providers, QString path, MessageEntry entry) {
    if (!entry.file) co_return co_await client(providers).post(path, {{"type", "texte"}, {"contenu", entry.text}});
    std::vector<FormPart> form;
    if (!entry.text.isEmpty()) form.push_back({.key = "contenu", .text = entry.text});
    form.push_back(*entry.file);
    form.back().key = "fichier";
    co_return co_await client(providers).postMultipart(path, std::move(form));
}

// The message that was sent. What the answer doesn't tell of it is taken from what was typed.
Task<MessageModel> sent(Providers providers, QString path, MessageEntry entry) {
    const Json answer = co_await post(providers, path, entry);
    MessageModel message{.type = typeOf(entry), .contenu = entry.text, .createdAt = now()};
    if (idIn(answer)) message = readRecord<MessageModel>(jsonAt(answer, "data"));
    message.deMoi = true;
    co_return message;
}

// The newest message in the loaded thread, unless that thread is old.
std::optional<qint64> newestKnown(const Providers& providers, qint64 conversation) {
    const auto* thread = providers.known(messagesProvider, conversation);
    const bool isNew = thread && thread->hasData() && !thread->isLoading && !thread->hasFailed();
    if (!isNew || providers.read(offlineStateProvider).isOffline) return std::nullopt;
    qint64 newest = 0;
    for (const MessageModel& message : **thread) newest = std::max(newest, message.id);
    return newest;
}

Likeness likeness(const MessageEntry& entry, const MessageModel& found) {
    const bool isSame =
        found.deMoi && found.type == typeOf(entry) && found.contenu.simplified() == entry.text.simplified();
    return isSame ? Likeness::Full : Likeness::None;
}

}  // namespace

Task<void> sendMessage(Providers providers, qint64 conversation, MessageEntry entry) {
    const QString path = messagesPath(conversation);
    const MessageModel message = co_await recordOnce<MessageModel>(
        providers, {.path = path,
                    .likeness = [=](const MessageModel& found) { return likeness(entry, found); },
                    .text = [](const MessageModel& found) { return found.contenu + clockSuffix(found.createdAt); },
                    .begun = entry.begun,
                    .send = [=] { return sent(providers, path, entry); },
                    .latest = [=] { return messagesNow(providers, conversation); },
                    .latestBefore = newestKnown(providers, conversation)});
    showChange(providers, messagesProvider, conversation, [&message](std::vector<MessageModel>& thread) {
        if (std::ranges::find(thread, message.id, &MessageModel::id) == thread.end())
            thread.insert(thread.begin(), message);
    });
    reloadConversations(providers);
}

namespace {

Task<bool> isGone(Providers providers, qint64 conversation, qint64 message) {
    const std::vector<MessageModel> thread = co_await messagesNow(providers, conversation);
    co_return std::ranges::find(thread, message, &MessageModel::id) == thread.end();
}

}  // namespace

Task<void> deleteMessage(Providers providers, qint64 conversation, MessageModel message) {
    const QString path = QString{"/messagerie/messages/%1"}.arg(message.id);
    co_await changeOnce(providers, {"DELETE", path, {}, true},
                        [=] { return isGone(providers, conversation, message.id); });
    showChange(providers, messagesProvider, conversation, [&message](std::vector<MessageModel>& thread) {
        std::erase_if(thread, [&message](const MessageModel& each) { return each.id == message.id; });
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
    const Json answer = co_await client(providers).getFresh(conversationsPath, queryFor(mark.areArchived));
    const Conversations listed = readConversations(answer, mark.areArchived);
    const ConversationModel* found = listed.find(mark.conversation);
    co_return found&& found->*mark.mark == mark.isSet;
}

// Shows the mark in the loaded lists at once.
void showMark(const Providers& providers, const Mark& mark) {
    const auto isMeant = [&mark](const ConversationModel& each) { return each.id == mark.conversation; };
    showChange(providers, conversationsProvider, !mark.areArchived,
               [&](Conversations& list) { std::erase_if(list.all, isMeant); });
    showChange(providers, conversationsProvider, mark.areArchived, [&](Conversations& list) {
        const auto listed = std::ranges::find_if(list.all, isMeant);
        if (listed != list.all.end()) (*listed).*mark.mark = mark.isSet;
    });
}

Task<bool> turnOver(Providers providers, Mark mark) {
    co_await client(providers).post(mark.path());
    co_return true;
}

Task<std::optional<bool>> turnedOver(Providers providers, Mark mark) {
    co_return co_await isMarked(providers, mark) ? std::optional{true} : std::nullopt;
}

// The request is the same for setting and for removing a mark. So `place` also tells which of them was wanted.
Task<void> setMark(Providers providers, Mark mark) {
    const RecordChange<bool> change{.place = mark.path() + (mark.isSet ? "/oui" : "/non"),
                                    .send = [=] { return turnOver(providers, mark); },
                                    .changed = [=] { return turnedOver(providers, mark); }};
    if (!co_await isMarked(providers, mark)) co_await changeOnce(providers, change);
    showMark(providers, mark);
    reloadConversations(providers);
}

}  // namespace

Task<void> setArchived(Providers providers, qint64 conversation, bool isArchived) {
    return setMark(std::move(providers),
                   {conversation, "archiver", isArchived, isArchived, &ConversationModel::archive});
}

Task<void> setPinned(Providers providers, qint64 conversation, bool isPinned) {
    return setMark(std::move(providers), {conversation, "epingler", isPinned, false, &ConversationModel::epingle});
}
