#include "app/core/write_once.h"

#include <QRegularExpression>

#include "app/core/lost_writes.h"
#include "app/core/unanswered_writes.h"
#include "app/records/edits.h"
#include "engine/turns.h"

Task<void> sendUnread(Providers providers, ApiWrite write) {
    try {
        co_await ApiClient{providers}.send(write);
    } catch (const ApiException& failure) {
        if (!failure.isDone) throw;
    }
}

// --- Changes

namespace {

constexpr int notFoundThere = 404, conflict = 409, refusedAsItIs = 422;

// The record tells why the change never will be made.
bool isFinal(const ApiException& answer) {
    const int status = answer.statusCode.value_or(0);
    return status == notFoundThere || status == conflict || status == refusedAsItIs;
}

// Whether the change is made all the same. Fails while the record can't be read.
Task<bool> isDoneNow(Condition isDone, ApiException failure) {
    try {
        co_return co_await isDone();
    } catch (const ApiException& look) {
        if (isFinal(look)) throw;
    } catch (const JsonFailure&) {
    }
    throw failure.isInDoubt ? notKnownYet() : failure;
}

// Fails unless the change is done, here or by somebody else. One that was lost goes out a second time at once.
Task<void> sendChange(std::function<Task<void>()> send, Condition isDone) {
    for (bool isSecond = false;; isSecond = true) {
        const std::optional<ApiException> failure = co_await lossOf(send());
        if (!failure) co_return;
        if (!failure->isInDoubt && !(isFinal(*failure) && failure->errors.empty())) throw *failure;
        if (co_await isDoneNow(isDone, *failure)) co_return;
        if (isSecond || failure->statusCode || failure->isDone) throw withoutEffect(*failure);
    }
}

using TurnsByRecord = std::map<QString, std::shared_ptr<Turns>>;
const Provider<std::shared_ptr<TurnsByRecord>> turnsProvider{[](Ref&) { return std::make_shared<TurnsByRecord>(); }};

// Changes of one record go out in the order in which they were made.
Task<Turn> turnOf(Providers providers, QString change) {
    static const QRegularExpression record{"^.*/\\d+(?=/|$)"};
    const auto found = record.match(change);
    auto& turns = (*providers.read(turnsProvider))[found.hasMatch() ? found.captured() : change];
    if (!turns) turns = std::make_shared<Turns>(1);
    return nextTurn(turns);
}

}  // namespace

Task<void> changeOnce(Providers providers, QString path, std::function<Task<void>()> send, Condition isDone) {
    const QString key = ownKey(providers, path);
    const Turn turn = co_await turnOf(providers, key);
    const UnansweredWrites unanswered = providers.read(unansweredWritesProvider);
    unanswered.note(key, {0, now()});  // the program may be ended before the answer comes
    try {
        co_await sendChange(send, isDone);
        unanswered.forget(key);
    } catch (const ApiException& failure) {
        if (providers.isOwnerHere() || !failure.isInDoubt) unanswered.forget(key);  // who has left hears of it later
        if (failure.isInDoubt) noteShopDataChange(providers, path);
        throw;
    }
}

Task<void> changeOnce(Providers providers, ApiWrite change, Condition isDone) {
    const auto send = [=] { return sendUnread(providers, change); };
    return changeOnce(providers, change.path, send, isDone);
}

// There is nothing left to be done where the record has gone.
static Task<bool> sendAgain(Providers providers, ApiWrite change) {
    try {
        co_await sendUnread(providers, change);
    } catch (const ApiException& failure) {
        if (failure.statusCode != notFoundThere) throw;
    }
    co_return true;
}

Task<void> changeOnce(Providers providers, ApiWrite change) {
    return changeOnce(providers, change, [=] { return sendAgain(providers, change); });
}

ApiException changedMeanwhile(const Providers& providers, const QString& told) {
    noteShopDataChange(providers);
    return ApiException{told, conflict};
}

Task<void> sendUnseen(Providers providers, ApiWrite write, QString perhapsDone) {
    try {
        co_await sendUnread(providers, write);
    } catch (const ApiException& failure) {
        throw failure.isInDoubt && !failure.statusCode ? ApiException::inDoubt(perhapsDone) : failure;
    }
}

// --- Edits

namespace {

// The facts as a form got them, then each time that they were sent, by the path of the change.
using Versions = std::map<QString, std::vector<Json>>;
const Provider<std::shared_ptr<Versions>> versionsProvider{[](Ref&) { return std::make_shared<Versions>(); }};

// What of a record goes out. Each time it is made from the record as it is then.
struct SentFacts {
    Json before = nullptr, facts = nullptr, changes = nullptr;
};

// Nothing is sent as long as nobody can tell how the record is.
Task<void> sendFacts(Providers providers, RecordEdit edit, std::vector<Json> versions,
                     std::shared_ptr<SentFacts> sent) {
    try {
        sent->before = co_await edit.now();
    } catch (const ApiException& failure) {
        throw sent->facts.is_null() ? beforeSending(failure) : notKnownYet();
    }
    sent->facts = withOthersChanges(versions, sent->before);
    sent->changes = differences(sent->facts, sent->before);
    if (sent->changes.empty()) co_return;
    edit.write.body = sent->facts;
    co_await (edit.send ? edit.send(sent->facts, sent->changes) : sendUnread(providers, edit.write));
}

Task<bool> isEdited(Providers providers, RecordEdit edit, std::shared_ptr<const SentFacts> sent) {
    if (sent->changes.is_null()) co_return false;  // nothing went out
    const Json now = co_await edit.now(), missing = differences(sent->changes, now);
    bool isMade = true;
    for (const auto& [key, fact] : missing.items()) {
        const bool isOther = jsonAt(now, key.c_str()) != jsonAt(sent->before, key.c_str());
        if (isOther && fact != newImage)
            throw changedMeanwhile(providers,
                                   "Quelqu’un d’autre vient de modifier cette fiche : vérifiez-la avant de réessayer.");
        isMade &= isOther;
    }
    co_return isMade;
}

}  // namespace

const Json newImage = "?";

Task<Json> editOnce(Providers providers, RecordEdit edit) {
    const auto known = providers.read(versionsProvider);
    const QString key = ownKey(providers, edit.write.path);
    std::vector<Json> before = (*known)[key];
    if (before.empty() || before.front() != edit.shown) before = {edit.shown};  // that was another form
    std::vector<Json> versions = before;
    versions.push_back(edit.typed);
    (*known)[key] = versions;
    const auto sent = std::make_shared<SentFacts>();
    const auto send = [=] { return sendFacts(providers, edit, versions, sent); };
    try {
        co_await changeOnce(providers, edit.write.path, send, [=] { return isEdited(providers, edit, sent); });
    } catch (const ApiException& failure) {
        if (!failure.isInDoubt) (*known)[key] = before;  // what was refused is nowhere
        throw;
    }
    known->erase(key);  // whatever refuses this attempt says nothing of an earlier one
    co_return sent->facts;
}
