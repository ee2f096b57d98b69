#include "app/core/write_once.h"

#include <QScopeGuard>

#include "app/core/lost_write_search.h"
#include "app/core/unanswered_writes.h"
#include "app/records/edits.h"

namespace {

constexpr auto notKnown =
    "La connexion a coupé : on ne sait pas encore si c’est enregistré. Réessayez, Tolvi vérifiera d’abord.";
constexpr auto notRecorded = "La connexion a coupé : rien n’a été enregistré. Réessayez.";
constexpr auto notFound = "La connexion a coupé pendant l’enregistrement : vérifiez la liste avant de recommencer.";
constexpr auto questionLeftOpen =
    "Rien d’autre n’a été enregistré. Votre saisie est peut-être déjà arrivée : vérifiez la liste.";

using Records = std::vector<AnyRecord>;

// A record that was sent, and may have arrived.
struct LostWrite {
    AnyWrite write;
    UnansweredWrite sent;
    double latestArrival = 0;  // from then on it can no longer come
    bool isDone = false;       // the service has said so
    bool isOfSameForm = true;  // else it is only looked for as far as the present one is like it
    bool isOthers = false;     // another form has looked, and found that it was none of its own
    bool isDeclined = false;   // what was found, by the user who wants another one recorded
};

// How the list was before a write, read beforehand. The answer may still be on its way.
struct Preparation {
    Promise<UnansweredWrite> list;
    double begun = uptime();
};

// By the keys of their writes.
struct Memory {
    std::map<QString, std::shared_ptr<const Preparation>> preparations;
    std::map<QString, std::shared_ptr<LostWrite>> lost;
    std::map<QString, std::vector<Json>> edits;  // the facts as a form got them, then each time that they were sent
};
const Provider<std::shared_ptr<Memory>> memoryProvider{[](Ref&) { return std::make_shared<Memory>(); }};

// On a poor line the user may have left, or gone to another shop, while a write is prepared or looked for. It must not
// go on in somebody else's name.
template <class Result, class... Arguments>
std::function<Result(Arguments...)> whileSameOwner(const std::function<bool()>& isSameOwner,
                                                   std::function<Result(Arguments...)> call) {
    return [=](Arguments... arguments) {
        if (isSameOwner()) return call(arguments...);
        throw ApiException("Vous avez changé de compte ou de boutique entre-temps : rien n’a été enregistré.");
    };
}

// --- What a failure tells

// Also of an answer that can't be read, though the service has said yes.
ApiException lossOf(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const ApiException& known) {
        return known;
    } catch (const JsonFailure&) {
    }
    auto unreadable = ApiException::inDoubt(notFound);
    unreadable.isDone = true;
    return unreadable;
}

// The failure of a look that had to come first: nothing was sent.
ApiException beforeSending(ApiException look) {
    look.isConnectivity = !look.statusCode;
    look.isInDoubt = false;
    return look;
}

// What is to be told when a look has shown that nothing was done.
ApiException withoutEffect(ApiException loss) {
    if (loss.mayStillCome) return ApiException::inDoubt(notKnown);
    if (loss.isDone) return ApiException{notFound};  // somebody has undone it
    if (!loss.statusCode) return ApiException{notRecorded};
    loss.isInDoubt = false;
    return loss;
}

// --- Looking for a record

Task<UnansweredWrite> listNow(AnyWrite write) {
    UnansweredWrite list{0, now()};
    try {
        const AnyPage page = co_await write.list(1);
        for (const AnyRecord& record : page.records) list.latestBefore = std::max(list.latestBefore, record.id);
        list.countBefore = page.total;
    } catch (const JsonFailure&) {  // whatever is there then counts as new
    }
    co_return list;
}

// As far as so many pages tell.
Task<Records> newAlike(AnyWrite write, UnansweredWrite before, qint64 mostPages) {
    const auto isOld = [&before](const AnyRecord& record) { return record.id <= before.latestBefore; };
    AnyPage page = co_await write.list(1);
    Records found = page.records;
    std::erase_if(found, isOld);
    const qint64 added =
        before.countBefore ? std::max<qint64>(page.total - *before.countBefore, 0) : qint64(found.size());
    const bool isAllNew = found.size() == page.records.size();
    if (!page.isLast && mostPages > 1 && (isAllNew || added > qint64(found.size()))) {
        found = std::move(page.records);
        // What was lost a while ago stands at the end of what has come since.
        const qint64 pagesSince = (added + qint64(found.size()) - 1) / qint64(found.size());
        qint64 number = std::max<qint64>(pagesSince - mostPages + 2, 1);
        for (qint64 read = 1; !page.isLast && read < mostPages; ++read) {
            page = co_await write.list(++number);
            std::ranges::move(page.records, std::back_inserter(found));
        }
        std::erase_if(found, isOld);
        // In a list by name these may be older. The new ones have the highest identifiers.
        std::ranges::sort(found, std::greater{}, &AnyRecord::id);
        if (before.countBefore) found.resize(std::min(found.size(), size_t(added)));
    }
    std::erase_if(found, [&write](const AnyRecord& record) { return write.likeness(record) == Likeness::None; });
    co_return found;
}

// Gives all records that may be the lost one, as soon as one agrees in everything, or no write can arrive any more.
Task<Records> arrivedSince(std::shared_ptr<const LostWrite> lost) {
    constexpr qint64 pagesAtLast = 6;
    for (Millis pause = 1s;; pause += 1s) {
        const bool isLast = uptime() >= lost->latestArrival;
        const Records alike = co_await newAlike(lost->write, lost->sent, isLast ? pagesAtLast : 1);
        const bool isEqual = alike.size() == 1 && lost->write.likeness(alike.front()) >= Likeness::Equal;
        if (isEqual || isLast) co_return alike;
        co_await delay(pause);
    }
}

// A write that this form has sent may be there, as long as no look at the service succeeds.
Task<Records> lookFor(Providers providers, std::shared_ptr<const LostWrite> lost) {
    providers.set(soughtRecordProvider, lost->write.key);
    const auto end = qScopeGuard([&providers] {
        providers.set(soughtRecordProvider, QString{});
        noteShopDataChange(providers);  // the screens may show old data
    });
    std::exception_ptr failure;
    try {
        co_return co_await arrivedSince(lost);
    } catch (...) {
        failure = std::current_exception();
    }
    throw lost->isOfSameForm ? ApiException::inDoubt(notKnown) : beforeSending(lossOf(failure));
}

// The form may have been changed since the lost write was sent. Not all that it asks for can be read in the record.
bool isAsTyped(const AnyRecord& record, const AnyWrite& write, const LostWrite& lost) {
    return write.body == lost.write.body && write.likeness(record) >= lost.write.likeness(record);
}

std::optional<AnyRecord> surelyMeant(const Records& arrived, const AnyWrite& write, const LostWrite& lost) {
    const auto equal = std::ranges::find_if(arrived, [&](const AnyRecord& record) {
        return write.likeness(record) >= Likeness::Equal && isAsTyped(record, write, lost);
    });
    if (equal == arrived.end() || !lost.isOfSameForm) return std::nullopt;
    const bool isUnique = arrived.size() == 1 && write.likeness(*equal) == Likeness::Unmistakable;
    return isUnique || lost.isDone ? std::optional{*equal} : std::nullopt;
}

// Finds out what became of a lost write. Where a look can't tell, the user does.
Task<std::optional<AnyRecord>> findLost(Providers providers, std::shared_ptr<LostWrite> lost, AnyWrite write) {
    const Records arrived = co_await lookFor(providers, lost);
    if (arrived.empty()) co_return std::nullopt;
    if (const auto meant = surelyMeant(arrived, write, *lost)) co_return meant;
    std::vector<ArrivedRecord> told;
    for (const AnyRecord& record : arrived) told.push_back({write.text(record), isAsTyped(record, write, *lost)});
    const auto ask = providers.read(lostWriteQuestionProvider);
    const std::optional<int> chosen = ask ? co_await ask(told) : std::nullopt;
    if (!chosen) throw ApiException::inDoubt(questionLeftOpen);
    if (*chosen < int(arrived.size())) co_return arrived[*chosen];
    lost->isDeclined = true;  // the lost one may still come
    for (const AnyRecord& other : arrived) lost->sent.latestBefore = std::max(lost->sent.latestBefore, other.id);
    co_return co_await findLost(providers, lost, write);
}

// Who writes with the list in sight, as in a conversation, knows what has become of what another form has sent, or an
// earlier run of the program.
std::shared_ptr<LostWrite> lostBefore(const Providers& providers, const AnyWrite& write) {
    const auto lost = providers.read(memoryProvider)->lost[write.key];
    // The form tells even when the clock was corrected meanwhile.
    const bool isOfSameForm =
        lost && write.begun && (lost->write.begun == write.begun || !lost->sent.date.isBefore(*write.begun));
    if (isOfSameForm) return lost;
    if (write.latestBefore || (lost && lost->isOthers)) return nullptr;
    const auto sent =
        lost ? std::optional{lost->sent} : providers.read(unansweredWritesProvider).ofEarlierRun(write.key);
    if (!sent) return nullptr;
    return std::make_shared<LostWrite>(LostWrite{
        .write = write, .sent = *sent, .latestArrival = lost ? lost->latestArrival : 0, .isOfSameForm = false});
}

// --- Sending a new record

// The write isn't sent unless this look is answered.
Task<UnansweredWrite> listBefore(Providers providers, AnyWrite write) {
    constexpr double aWhile = 60'000;  // later, colleagues may have recorded much that is like it
    if (write.latestBefore) co_return UnansweredWrite{*write.latestBefore, now()};
    const auto prepared = std::exchange(providers.read(memoryProvider)->preparations[write.key], {});  // for one record
    try {
        if (prepared && uptime() - prepared->begun < aWhile) co_return co_await prepared->list;
    } catch (const ApiException&) {  // that look has failed, the next one may not
    }
    try {
        co_return co_await listNow(write);
    } catch (const ApiException& failure) {
        throw beforeSending(failure);
    }
}

Task<AnyRecord> recordAtKey(Providers providers, AnyWrite write) {
    const auto memory = providers.read(memoryProvider);
    const UnansweredWrites unanswered = providers.read(unansweredWritesProvider);
    const auto forget = [=] {
        memory->lost.erase(write.key);
        unanswered.forget(write.key);
    };
    if (const auto earlier = lostBefore(providers, write)) {
        const std::optional<AnyRecord> found = co_await findLost(providers, earlier, write);
        const auto lost = memory->lost[write.key];
        const bool isOthers = !found && lost && lost != earlier;  // whose form will look, too
        isOthers ? void(lost->isOthers = true) : forget();
        if (found) co_return *found;
    }

    const UnansweredWrite before = co_await listBefore(providers, write);
    unanswered.note(write.key, before);
    std::exception_ptr failure;
    try {
        const AnyRecord recorded = co_await write.send();
        unanswered.forget(write.key);
        co_return recorded;
    } catch (...) {
        failure = std::current_exception();
    }
    const ApiException loss = lossOf(failure);
    if (!loss.isInDoubt) {
        unanswered.forget(write.key);
        throw loss;
    }

    const bool isAnswered = loss.isDone || loss.statusCode;
    const auto lost = std::make_shared<LostWrite>(
        LostWrite{write, before, uptime() + (isAnswered ? 0 : double(lateArrival.count())), loss.isDone});
    memory->lost[write.key] = lost;  // the next attempt finds the record even if it arrives later than that
    const std::optional<AnyRecord> found = co_await findLost(providers, lost, write);
    if (!found && !lost->isDeclined) throw withoutEffect(loss);
    forget();
    if (found) co_return *found;
    co_return co_await recordAtKey(providers, write);
}

}  // namespace

const Provider<QString> soughtRecordProvider{[](Ref&) { return QString{}; }};

const Provider<LostWriteQuestion> lostWriteQuestionProvider{[](Ref&) { return LostWriteQuestion{}; }};

Task<void> sendUnread(Providers providers, ApiWrite write) {
    try {
        co_await ApiClient{providers}.send(write);
    } catch (const ApiException& failure) {
        if (!failure.isDone) throw;
    }
}

Task<void> prepareAnyRecord(Providers providers, AnyWrite write) {
    const auto preparation = std::make_shared<const Preparation>();
    providers.read(memoryProvider)->preparations[ownKey(providers, write.key)] = preparation;
    try {
        preparation->list.resolve(co_await listNow(write));
    } catch (...) {
        preparation->list.reject(std::current_exception());
        throw;
    }
}

Task<AnyRecord> recordAnyOnce(Providers providers, AnyWrite write) {
    const QString own = ownKey(providers, write.key);
    const std::function<bool()> isSameOwner = [=, key = write.key] { return ownKey(providers, key) == own; };
    write.key = own;
    write.send = whileSameOwner(isSameOwner, std::move(write.send));
    write.list = whileSameOwner(isSameOwner, std::move(write.list));
    try {
        co_return co_await recordAtKey(providers, write);
    } catch (const ApiException&) {
        // The user hears of it now, and not again when the program starts, unless they have left.
        if (isSameOwner()) providers.read(unansweredWritesProvider).markTold(write.key);
        throw;
    }
}

// --- Changes

namespace {

constexpr int notFoundThere = 404, conflict = 409, refusedAsItIs = 422;

Task<std::optional<ApiException>> failureOf(std::function<Task<void>()> send) {
    std::exception_ptr failure;
    try {
        co_await send();
    } catch (...) {
        failure = std::current_exception();
    }
    co_return failure ? std::optional{lossOf(failure)} : std::nullopt;
}

// Whether the change is made all the same. Fails when the record tells why it never will be, and while it can't be
// read.
Task<bool> isDoneNow(Condition isDone, ApiException failure) {
    try {
        co_return co_await isDone();
    } catch (const ApiException& look) {
        const int status = look.statusCode.value_or(0);
        if (status == notFoundThere || status == conflict || status == refusedAsItIs) throw;
    } catch (const JsonFailure&) {
    }
    throw failure.isInDoubt ? ApiException::inDoubt(notKnown) : failure;
}

// Fails unless the change is done, here or by somebody else. One that was lost goes out a second time at once.
Task<void> sendChange(std::function<Task<void>()> send, Condition isDone) {
    for (bool isSecond = false;; isSecond = true) {
        const std::optional<ApiException> failure = co_await failureOf(send);
        if (!failure) co_return;
        const int status = failure->statusCode.value_or(0);
        const bool isRefusedAsItIs =
            failure->errors.empty() && (status == notFoundThere || status == conflict || status == refusedAsItIs);
        if (!failure->isInDoubt && !isRefusedAsItIs) throw *failure;
        if (co_await isDoneNow(isDone, *failure)) co_return;
        if (isSecond || failure->statusCode || failure->isDone) throw withoutEffect(*failure);
    }
}

}  // namespace

Task<void> changeOnce(Providers providers, QString path, std::function<Task<void>()> send, Condition isDone) {
    const QString key = ownKey(providers, path);
    const std::function<bool()> isSameOwner = [=] { return ownKey(providers, path) == key; };
    const UnansweredWrites unanswered = providers.read(unansweredWritesProvider);
    unanswered.note(key, {0, now()});  // the program may be ended before the answer comes
    try {
        co_await sendChange(whileSameOwner(isSameOwner, send), whileSameOwner(isSameOwner, isDone));
        unanswered.forget(key);
    } catch (const ApiException& failure) {
        if (isSameOwner()) unanswered.forget(key);  // who has left hears of it later
        if (failure.isInDoubt) noteShopDataChange(providers);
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
        throw sent->facts.is_null() ? beforeSending(failure) : ApiException::inDoubt(notKnown);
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
    const auto memory = providers.read(memoryProvider);
    const QString key = ownKey(providers, edit.write.path);
    std::vector<Json>& versions = memory->edits[key];
    if (versions.empty() || versions.front() != edit.shown) versions = {edit.shown};  // that was another form
    versions.push_back(edit.typed);
    const auto sent = std::make_shared<SentFacts>();
    const auto send = [=, known = versions] { return sendFacts(providers, edit, known, sent); };
    co_await changeOnce(providers, edit.write.path, send, [=] { return isEdited(providers, edit, sent); });
    memory->edits.erase(key);  // whatever refuses this attempt says nothing of an earlier one
    co_return sent->facts;
}
