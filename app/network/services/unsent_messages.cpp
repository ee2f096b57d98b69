/*
 * Keeps, for each conversation, a draft and a line of messages that haven't left yet. sendNext
 * sends the first one; its success removes it, and removeUnsent starts the next, so the line
 * empties itself one by one. A failure stops the line until the message is sent again, removed, or
 * found in the thread by forgetArrived. The lines, the sent ids and the sent photos all start
 * afresh when userChangesProvider changes, and what comes back from a wait checks that value
 * before touching a line.
 */
#include "app/network/services/unsent_messages.h"

#include "app/core/session_store.h"
#include "app/kit/text_format.h"

namespace {

using State = UnsentMessage::State;

// Works on a copy of the whole map and sets it at the end, so watchers see one finished change. A
// conversation without an entry gets one for the change, and an entry left with neither draft nor
// messages is erased again.
void changeUnsent(const Providers& providers, qint64 conversation, const std::function<void(Unsent& unsent)>& change) {
    UnsentByConversation all = providers.read(unsentProvider);
    Unsent& unsent = all[conversation];
    change(unsent);
    if (unsent.draft.isEmpty() && unsent.messages.empty()) all.erase(conversation);
    providers.set(unsentProvider, std::move(all));
}

void changeMessage(const Providers& providers, qint64 conversation, quint64 id,
                   const std::function<void(UnsentMessage& message)>& change) {
    ::changeUnsent(providers, conversation, [&](Unsent& unsent) {
        // The message may have been removed during a wait; then nothing happens.
        const auto message = std::ranges::find(unsent.messages, id, &UnsentMessage::id);
        if (message != unsent.messages.end()) change(*message);
    });
}

// The messages that this run has sent, so that none of them is taken for another that says the same.
const Provider<std::set<qint64>> sentProvider{[](Ref& ref) {
    ref.watch(userChangesProvider);
    return std::set<qint64>{};
}};

// Notes the id so that this arrival can't stand for a second message, and keeps the bytes of a
// photo by its message id.
void noteSent(const Providers& providers, const MessageModel& message, const MessageEntry& entry) {
    std::set<qint64> sent = providers.read(sentProvider);
    sent.insert(message.id);
    providers.set(sentProvider, std::move(sent));
    if (message.kind() != MessageKind::Photo || !entry.file) return;
    constexpr size_t mostPhotos = 20;
    std::map<qint64, QByteArray> photos = providers.read(sentPhotosProvider);
    photos[message.id] = entry.file->bytes;
    // The map is ordered by id, so the 21st photo pushes out the one with the lowest message id.
    if (photos.size() > mostPhotos) photos.erase(photos.begin());
    providers.set(sentPhotosProvider, std::move(photos));
}

// Files say little of themselves: where several wait that look the same, the user tells which has arrived.
bool hasLookalike(const Providers& providers, qint64 conversation, const UnsentMessage& message) {
    // Only messages with a file count, and only if the other may have arrived: two JPEGs without
    // text look alike here, while a JPEG and a PDF don't.
    const MessageEntry& entry = message.entry;
    const auto looksAlike = [&](const UnsentMessage& other) {
        return other.id != message.id && other.mayHaveArrived && entry.file && other.entry.file &&
               other.entry.file->contentType == entry.file->contentType && other.entry.text == entry.text;
    };
    return std::ranges::any_of(unsentIn(providers.read(unsentProvider), conversation).messages, looksAlike);
}

// A failure of an unknown kind tells nothing about the arrival, so it counts as doubtful.
bool isInDoubt(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const ApiException& known) {
        return known.isInDoubt;
    } catch (...) {
        return true;
    }
}

QString reasonOf(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const ApiException& known) {
        // The message is used when there is a status code or a connectivity failure; anything else
        // is told as a connection that broke off.
        if (known.statusCode || known.isConnectivity) return known.message;
        return "La connexion a coupé. Réessayez : Tolvi vérifiera d’abord si le message est arrivé.";
    } catch (...) {
        return "L’envoi a échoué. Réessayez.";
    }
}

Task<void> send(Providers providers, qint64 conversation, UnsentMessage message) {
    const bool isOneOfTwo = hasLookalike(providers, conversation, message);
    const auto likeness = [=, entry = message.entry](const MessageModel& found) {
        // An id already noted is ruled out first, so writing "ok" twice isn't taken for one
        // message that has arrived.
        if (!isAlike(entry, found) || providers.read(sentProvider).contains(found.id)) return Likeness::None;
        return isOneOfTwo ? Likeness::Equal : Likeness::Unmistakable;
    };
    noteSent(providers, co_await sendMessage(providers, conversation, message.entry, likeness), message.entry);
}

// The first in line leaves, as soon as it is read. Those behind it may speak of it, so they wait though it has failed.
Task<void> sendNext(Providers providers, qint64 conversation) {
    // A copy, because the line can change while the message is on its way.
    const Unsent unsent = unsentIn(providers.read(unsentProvider), conversation);
    // Any other state at the front holds the line: with a failed message first and a waiting one
    // second, nothing leaves. It also makes needless calls harmless.
    if (unsent.messages.empty() || unsent.messages.front().state != State::Waiting) co_return;
    const UnsentMessage next = unsent.messages.front();
    const int user = providers.read(userChangesProvider);
    // Set before the wait, so that a second sendNext finds Sending at the front and doesn't send
    // the same message twice.
    changeMessage(providers, conversation, next.id, [](UnsentMessage& message) { message.state = State::Sending; });
    std::exception_ptr failure;
    try {
        co_await send(providers, conversation, next);
    } catch (...) {
        failure = std::current_exception();
    }
    // The line now belongs to another user, so neither success nor failure is written to it.
    if (providers.read(userChangesProvider) != user) co_return;
    if (!failure) co_return removeUnsent(providers, conversation, next.id);
    changeMessage(providers, conversation, next.id, [&failure](UnsentMessage& message) {
        message.state = State::Failed;
        message.failure = reasonOf(failure);
        // Doubt once raised stays: if the first try broke off and the second was plainly refused,
        // the first may still have arrived.
        message.mayHaveArrived |= isInDoubt(failure);
    });
}

}  // namespace

const Provider<UnsentByConversation> unsentProvider{[](Ref& ref) {
    ref.watch(userChangesProvider);
    return UnsentByConversation{};
}};

const Provider<std::map<qint64, QByteArray>> sentPhotosProvider{[](Ref& ref) {
    ref.watch(userChangesProvider);
    return std::map<qint64, QByteArray>{};
}};

// The pointer leads into this object's own messages and lasts only as long as they stay unchanged.
const UnsentMessage* Unsent::failed() const {
    const auto failed = std::ranges::find(messages, State::Failed, &UnsentMessage::state);
    return failed == messages.end() ? nullptr : &*failed;
}

Unsent unsentIn(const UnsentByConversation& all, qint64 conversation) {
    const auto known = all.find(conversation);
    return known == all.end() ? Unsent{} : known->second;
}

void keepDraft(const Providers& providers, qint64 conversation, const QString& text) {
    changeUnsent(providers, conversation, [&text](Unsent& unsent) { unsent.draft = text; });
}

static quint64 addUnsent(const Providers& providers, qint64 conversation, MessageEntry entry, State state) {
    // Ids count up through the whole run and across conversations, and are never used again. The
    // message is moved into the line, so the id is returned from the counter.
    static quint64 lastId = 0;
    UnsentMessage message{++lastId, std::move(entry), state};
    changeUnsent(providers, conversation,
                 [&message](Unsent& unsent) { unsent.messages.push_back(std::move(message)); });
    return lastId;
}

void sendInTurn(const Providers& providers, qint64 conversation, const QString& text) {
    addUnsent(providers, conversation, {text, {}, now()}, State::Waiting);
    start(sendNext(providers, conversation));
}

// The message takes its place in line at once, with the file as given; in the Reading state it
// holds back those behind it, so the order stays as written.
Task<void> sendOnceRead(Providers providers, qint64 conversation, QString text, FormPart file,
                        Task<std::optional<FormPart>> reading) {
    const int user = providers.read(userChangesProvider);
    const quint64 id = addUnsent(providers, conversation, {text, std::move(file), now()}, State::Reading);
    const std::optional<FormPart> read = co_await reading;
    if (providers.read(userChangesProvider) != user) co_return;
    if (read) {
        changeMessage(providers, conversation, id, [&read](UnsentMessage& message) {
            message.entry.file = read;
            message.state = State::Waiting;
        });
        start(sendNext(providers, conversation));
    } else {
        // Nothing was read, so the text goes back to the draft, before what was typed since:
        // "Bonjour" and then "ok" become two lines. The draft is read only now, after the wait, or
        // newer typing would be lost.
        removeUnsent(providers, conversation, id);
        const QString since = unsentIn(providers.read(unsentProvider), conversation).draft;
        keepDraft(providers, conversation, joinKnown({text, since}, "\n"));
    }
}

// It keeps its place and its doubt about an earlier arrival; if it isn't the first, it waits its
// turn.
void sendAgain(const Providers& providers, qint64 conversation, quint64 id) {
    changeMessage(providers, conversation, id, [](UnsentMessage& message) { message.state = State::Waiting; });
    start(sendNext(providers, conversation));
}

void removeUnsent(const Providers& providers, qint64 conversation, quint64 id) {
    changeUnsent(providers, conversation, [id](Unsent& unsent) {
        std::erase_if(unsent.messages, [id](const UnsentMessage& each) { return each.id == id; });
    });
    // The one removed may have been holding the line.
    start(sendNext(providers, conversation));
}

// Finds the message in the loaded thread although its sending hasn't been confirmed. One that
// can't have arrived, or that has a lookalike, gives null. The pointer leads into the thread,
// which must outlive it.
const MessageModel* arrivalOf(const Providers& providers, qint64 conversation, const UnsentMessage& message,
                              const Messages& thread) {
    const bool mayBeThere = message.state == State::Sending || message.mayHaveArrived;
    if (!mayBeThere || hasLookalike(providers, conversation, message)) return nullptr;
    constexpr int wholeSecond = 1000;  // the service may tell no more of the time
    const auto arrived = std::ranges::find_if(*thread.all, [&](const MessageModel& found) {
        // Begun at 10:00:05.400, a message may be dated 10:00:05.000; with the added second that
        // is 10:00:06.000, not before the beginning, so it still matches.
        return isAlike(message.entry, found) && found.createdAt &&
               !found.createdAt->addMilliseconds(wholeSecond).isBefore(message.entry.begun) &&
               !providers.read(sentProvider).contains(found.id);
    });
    return arrived == thread.all->end() ? nullptr : &*arrived;
}

// The loop walks a copy, so removing messages on the way is possible.
void forgetArrived(const Providers& providers, qint64 conversation, const Messages& thread) {
    for (const UnsentMessage& message : unsentIn(providers.read(unsentProvider), conversation).messages) {
        // A message in the Sending state is left to sendNext, which settles it itself.
        if (message.state != State::Failed) continue;
        const MessageModel* arrival = arrivalOf(providers, conversation, message, thread);
        if (!arrival) continue;
        // Noted before the next round, so that two failed messages with the same text can't both
        // claim this arrival.
        noteSent(providers, *arrival, message.entry);
        removeUnsent(providers, conversation, message.id);
    }
}
