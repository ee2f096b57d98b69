#include "app/core/write_once.h"

#include <set>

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

// The state of a list before a write.
struct ListBefore {
    qint64 latest = 0;  // identifiers only grow
    std::optional<qint64> count = {};
    bool isKnown = true;  // else nothing tells what is new
};

struct LostWrite {
    AnyWrite write;
    ListBefore before;
    DateTime date;
    double latestArrival;  // from then on it can no longer come
    bool isDone = false;   // the service has said so
};

// Read beforehand. It may still be on its way.
struct Preparation {
    Promise<ListBefore> list;
    double begun = uptime();
};

// What was typed into a form and sent, though nobody knows whether it has arrived.
struct SentFacts {
    Json shown;
    std::vector<Json> typed;
};

// By the keys of their writes.
struct Memory {
    std::map<QString, std::shared_ptr<const Preparation>> preparations;
    std::map<QString, std::shared_ptr<const LostWrite>> lost;
    std::set<QString> changesInDoubt;
    std::map<QString, SentFacts> edits;
};
const Provider<std::shared_ptr<Memory>> memoryProvider{[](Ref&) { return std::make_shared<Memory>(); }};

// --- Looking at the service

// A write that was lost may still be on its way, for a while. As long as it is, one looks again: a handful of times.
class Looks {
public:
    explicit Looks(double latestArrival) : latestArrival_{latestArrival} {}
    bool isLast() const { return isLast_; }
    Task<void> pause() {
        co_await delay(pause_ += 1s);
        isLast_ = uptime() >= latestArrival_;
    }

private:
    const double latestArrival_;
    bool isLast_ = uptime() >= latestArrival_;
    Millis pause_{0};
};

double latestArrivalOf(const ApiException& loss) {
    return uptime() + (loss.isDone || loss.statusCode ? 0 : double(lateArrival.count()));
}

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

Task<ListBefore> listNow(AnyWrite write) {
    ListBefore list{.isKnown = false};
    try {
        const AnyPage page = co_await write.list(1);
        for (const AnyRecord& record : page.records) list.latest = std::max(list.latest, record.id);
        list.count = page.total;
        list.isKnown = true;
    } catch (const JsonFailure&) {
    }
    co_return list;
}

// As far as so many pages tell.
Task<Records> newAlike(AnyWrite write, ListBefore before, qint64 mostPages) {
    const auto isOld = [&before](const AnyRecord& record) { return record.id <= before.latest; };
    AnyPage page = co_await write.list(1);
    Records found = page.records;
    std::erase_if(found, isOld);
    const qint64 added = before.count ? std::max<qint64>(page.total - *before.count, 0) : qint64(found.size());
    const bool isAllNew = found.size() == page.records.size();
    if (!page.isLast && mostPages > 1 && (isAllNew || added > qint64(found.size()))) {
        found = std::move(page.records);
        for (qint64 number = 2; !page.isLast && number <= mostPages; ++number) {
            page = co_await write.list(number);
            std::ranges::move(page.records, std::back_inserter(found));
        }
        std::erase_if(found, isOld);
        // In a list by name these may be older. The new ones have the highest identifiers.
        std::ranges::sort(found, std::greater{}, &AnyRecord::id);
        if (before.count) found.resize(std::min(found.size(), size_t(added)));
    }
    std::erase_if(found, [&write](const AnyRecord& record) { return write.likeness(record) == Likeness::None; });
    co_return found;
}

// Gives all records that may be the lost one, as soon as one agrees in everything, or no write can arrive any more.
Task<Records> arrivedSince(std::shared_ptr<const LostWrite> lost) {
    constexpr qint64 pagesAtLast = 6;
    for (Looks looks{lost->latestArrival};; co_await looks.pause()) {
        const Records alike = co_await newAlike(lost->write, lost->before, looks.isLast() ? pagesAtLast : 1);
        const bool isEqual = alike.size() == 1 && lost->write.likeness(alike.front()) >= Likeness::Equal;
        if (isEqual || looks.isLast()) co_return alike;
    }
}

// A write that this form has sent may be there, as long as no look at the service succeeds.
Task<Records> arrivedOfOwn(Providers providers, std::shared_ptr<const LostWrite> lost) {
    try {
        co_return co_await arrivedSince(lost);
    } catch (const ApiException&) {
    } catch (const JsonFailure&) {
    }
    noteShopDataChange(providers);  // the screens may show old data
    throw ApiException::inDoubt(notKnown);
}

// As long as one lives, the user is told that a record is looked for.
class Search {
public:
    Search(Providers providers, const QString& key) : providers_{std::move(providers)} {
        providers_.set(soughtRecordProvider, key);
    }
    ~Search() { providers_.set(soughtRecordProvider, QString{}); }
    Search(const Search&) = delete;

private:
    Providers providers_;
};

Task<Records> lookFor(Providers providers, std::shared_ptr<const LostWrite> lost, bool isOwn) {
    const Search search{providers, lost->write.key};
    co_return co_await (isOwn ? arrivedOfOwn(providers, lost) : arrivedSince(lost));
}

// --- Deciding which of the records found it is

// Sent since the form was opened. The form tells even when the clock was corrected meanwhile.
bool isOfSameForm(const LostWrite& lost, const AnyWrite& write) {
    return write.begun && (lost.write.begun == write.begun || !lost.date.isBefore(*write.begun));
}

// Of an earlier run only the key is known: any newer record in the list that is like the present one may be the lost
// one. Who writes with the list in sight, as in a conversation, knows what has become of others.
std::shared_ptr<const LostWrite> lostBefore(const Providers& providers, const AnyWrite& write) {
    const auto lost = providers.read(memoryProvider)->lost[write.key];
    const bool isListInSight = write.latestBefore.has_value();
    if (lost && (!isListInSight || isOfSameForm(*lost, write))) return lost;
    if (isListInSight) return nullptr;
    const auto interrupted = providers.read(unansweredWritesProvider).ofEarlierRun(write.key);
    if (!interrupted) return nullptr;
    AnyWrite alike = write;
    alike.begun.reset();
    return std::make_shared<const LostWrite>(
        LostWrite{std::move(alike), {interrupted->latestBefore, interrupted->countBefore}, interrupted->date, 0});
}

// The form may have been changed since the lost write was sent. Not all that it asks for can be read in the record.
bool isAsTyped(const AnyRecord& record, const AnyWrite& write, const LostWrite& lost) {
    return write.body == lost.write.body && write.likeness(record) >= lost.write.likeness(record);
}

std::optional<AnyRecord> surelyOwn(const Records& arrived, const AnyWrite& write, const LostWrite& lost) {
    const auto equal = std::ranges::find_if(arrived, [&](const AnyRecord& record) {
        return write.likeness(record) >= Likeness::Equal && isAsTyped(record, write, lost);
    });
    if (equal == arrived.end() || !lost.before.isKnown) return std::nullopt;
    const bool isUnique = arrived.size() == 1 && write.likeness(*equal) == Likeness::Unmistakable;
    return isUnique || lost.isDone ? std::optional{*equal} : std::nullopt;
}

// None when the user wants another one recorded.
Task<std::optional<AnyRecord>> askFor(Providers providers, Records arrived, AnyWrite write,
                                      std::shared_ptr<const LostWrite> lost) {
    std::vector<ArrivedRecord> told;
    for (const AnyRecord& record : arrived) told.push_back({write.text(record), isAsTyped(record, write, *lost)});
    const auto ask = providers.read(lostWriteQuestionProvider);
    const std::optional<int> chosen = ask ? co_await ask(told) : std::nullopt;
    if (!chosen) throw ApiException::inDoubt(questionLeftOpen);
    co_return *chosen < int(arrived.size()) ? std::optional{arrived[*chosen]} : std::nullopt;
}

std::shared_ptr<const LostWrite> without(const Records& declined, const LostWrite& lost) {
    LostWrite rest = lost;
    for (const AnyRecord& record : declined) rest.before.latest = std::max(rest.before.latest, record.id);
    if (rest.before.count) *rest.before.count += qint64(declined.size());
    return std::make_shared<const LostWrite>(std::move(rest));
}

struct Finding {
    std::optional<AnyRecord> meant = {};
    bool isDeclined = false;  // the user wants another one recorded
};

// Finds out what became of a lost write. Fails while the service doesn't answer.
Task<Finding> findLost(Providers providers, std::shared_ptr<const LostWrite> lost, AnyWrite write, bool isOwn) {
    for (bool isDeclined = false;; isDeclined = true) {
        Records arrived = co_await lookFor(providers, lost, isOwn);
        const auto isOther = [&write](const AnyRecord& record) { return write.likeness(record) == Likeness::None; };
        if (!isOwn) std::erase_if(arrived, isOther);
        if (isOwn || !arrived.empty()) noteShopDataChange(providers);  // the lists tell it, too
        if (arrived.empty()) {
            if (isOwn && lost->isDone) throw ApiException{notFound};
            co_return Finding{{}, isDeclined};
        }
        std::optional<AnyRecord> meant;
        if (isOwn) meant = surelyOwn(arrived, write, *lost);
        if (!meant) meant = co_await askFor(providers, arrived, write, lost);
        if (meant || uptime() >= lost->latestArrival) co_return Finding{meant, !meant};
        lost = without(arrived, *lost);  // those were somebody else's: the lost one may still come
    }
}

// --- Sending a new record

// The failure of a look that had to come first: nothing was sent.
ApiException beforeSending(ApiException look) {
    look.isConnectivity = !look.statusCode;
    look.isInDoubt = false;
    return look;
}

// The write isn't sent unless this look is answered.
Task<ListBefore> listBefore(Providers providers, AnyWrite write) {
    if (write.latestBefore) co_return ListBefore{*write.latestBefore};
    const auto prepared = std::exchange(providers.read(memoryProvider)->preparations[write.key], {});  // for one record
    const bool isPrepared = prepared && uptime() - prepared->begun < double(write.preparedFor.count());
    try {
        if (isPrepared) co_return co_await prepared->list;
    } catch (const ApiException&) {  // that look has failed, the next one may not
    }
    try {
        co_return co_await listNow(write);
    } catch (const ApiException& failure) {
        throw beforeSending(failure);
    }
}

// True also when the service has said yes in an answer that can't be read.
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

// What is to be told when a look has shown that nothing was done.
ApiException withoutEffect(ApiException loss) {
    if (loss.mayStillCome) return ApiException::inDoubt(notKnown);
    if (loss.isDone) return ApiException{notFound};  // somebody has undone it
    if (!loss.statusCode) return ApiException{notRecorded};
    loss.isInDoubt = false;
    return loss;
}

Task<AnyRecord> recordAtKey(Providers providers, AnyWrite write) {
    const auto memory = providers.read(memoryProvider);
    const UnansweredWrites unanswered = providers.read(unansweredWritesProvider);
    if (const auto earlier = lostBefore(providers, write)) {
        const Finding found = co_await findLost(providers, earlier, write, isOfSameForm(*earlier, write));
        memory->lost.erase(write.key);
        unanswered.forget(write.key);
        if (found.meant) co_return *found.meant;
    }

    const ListBefore before = co_await listBefore(providers, write);
    unanswered.note(write.key, {before.latest, now(), before.count});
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

    const auto lost =
        std::make_shared<const LostWrite>(LostWrite{write, before, now(), latestArrivalOf(loss), loss.isDone});
    memory->lost[write.key] = lost;  // the next attempt finds the record even if it arrives later than that
    const Finding found = co_await findLost(providers, lost, write, true);
    if (!found.meant && !found.isDeclined) throw withoutEffect(loss);
    memory->lost.erase(write.key);
    unanswered.forget(write.key);
    if (found.meant) co_return *found.meant;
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

Task<qint64> latestIn(AnyWrite write) { co_return (co_await listNow(write)).latest; }

Task<Records> alikeSince(AnyWrite write, qint64 latestBefore) {
    constexpr qint64 mostPages = 6;
    return newAlike(write, {latestBefore}, mostPages);
}

Task<void> prepareAnyRecord(Providers providers, AnyWrite write) {
    const auto preparation = std::make_shared<const Preparation>();
    auto& known = providers.read(memoryProvider)->preparations[ownKey(providers, write.key)];
    known = preparation;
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

// Whether the record itself tells why the change will never be made.
bool isFinal(const ApiException& look) { return look.statusCode == notFoundThere || look.statusCode == conflict; }

// Fails when it does, and with `untold` while it can't be read.
Task<bool> isDoneNow(Condition isDone, ApiException untold = ApiException::inDoubt(notKnown)) {
    try {
        co_return co_await isDone();
    } catch (const ApiException& look) {
        if (isFinal(look)) throw;
    } catch (const JsonFailure&) {
    }
    throw untold;
}

// Fails unless the change is done. A change that was lost goes out a second time at once.
Task<void> sendChange(std::function<Task<void>()> send, Condition isDone) {
    for (bool isSecond = false;; isSecond = true) {
        const std::optional<ApiException> loss = co_await failureOf(send);
        if (!loss) co_return;
        const bool isRefusedAsItIs =
            loss->errors.empty() && (loss->statusCode == conflict || loss->statusCode == refusedAsItIs);
        if (isRefusedAsItIs && co_await isDoneNow(isDone, *loss)) co_return;  // somebody has just made it alike
        if (!loss->isInDoubt) throw *loss;
        if (co_await isDoneNow(isDone)) co_return;
        if (isSecond || loss->statusCode || loss->isDone) throw withoutEffect(*loss);
    }
}

}  // namespace

Task<void> changeOnce(Providers providers, QString path, std::function<Task<void>()> send, Condition isDone) {
    const QString key = ownKey(providers, path);
    const std::function<bool()> isSameOwner = [=] { return ownKey(providers, path) == key; };
    const auto memory = providers.read(memoryProvider);
    const UnansweredWrites unanswered = providers.read(unansweredWritesProvider);
    const auto work = [=] {
        return sendChange(whileSameOwner(isSameOwner, send), whileSameOwner(isSameOwner, isDone));
    };
    const bool isDoneBefore = memory->changesInDoubt.contains(key) && co_await isDoneNow(isDone);
    unanswered.note(key, {0, now()});  // the program may be ended before the answer comes
    const auto failure = isDoneBefore ? std::nullopt : co_await failureOf(work);
    if (!failure || isSameOwner()) unanswered.forget(key);  // who has left hears of it later
    if (isDoneBefore || (failure && failure->isInDoubt)) noteShopDataChange(providers);
    memory->changesInDoubt.erase(key);
    if (!failure) co_return;
    if (failure->isInDoubt) memory->changesInDoubt.insert(key);
    throw *failure;
}

Task<void> changeOnce(Providers providers, ApiWrite change, Condition isDone) {
    const auto send = [=] { return sendUnread(providers, change); };
    return changeOnce(providers, change.path, send, isDone);
}

ApiException changedMeanwhile(const Providers& providers, const QString& told) {
    noteShopDataChange(providers);
    return ApiException{told, conflict};
}

namespace {

// True when the service has no such record.
Task<bool> isNotFound(Task<void> request) {
    try {
        co_await request;
    } catch (const ApiException& failure) {
        if (failure.statusCode != notFoundThere) throw;
        co_return true;
    }
    co_return false;
}

Task<void> readAt(Providers providers, QString path) { co_await ApiClient{providers}.getFresh(path); }

}  // namespace

Condition isNotFoundAt(Providers providers, QString path) {
    return [=] { return isNotFound(readAt(providers, path)); };
}

Task<void> deleteOnce(Providers providers, QString path, Condition isGone) {
    co_await isNotFound(changeOnce(providers, {"DELETE", path}, isGone));
}

static Task<bool> sendAgain(Providers providers, ApiWrite write) {
    co_await sendUnread(providers, write);
    co_return true;
}

Condition sentAgain(Providers providers, ApiWrite write) {
    return [=] { return sendAgain(providers, write); };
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

// The record before it is changed. Nothing is sent as long as nobody can tell.
Task<Json> factsBefore(RecordEdit edit, bool isInDoubt) {
    try {
        co_return co_await edit.now();
    } catch (const ApiException& failure) {
        if (isInDoubt && !isFinal(failure)) throw ApiException::inDoubt(notKnown);
        throw beforeSending(failure);
    }
}

Task<bool> isEdited(Providers providers, RecordEdit edit, Json changes, Json before) {
    const Json now = co_await edit.now(), missing = differences(changes, now);
    bool isMade = true;
    for (const auto& [key, fact] : missing.items()) {
        const bool isOther = jsonAt(now, key.c_str()) != jsonAt(before, key.c_str());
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
    const QString key = ownKey(providers, edit.path);
    SentFacts sent = memory->edits[key];
    if (sent.shown != edit.shown) sent = {edit.shown};  // that was another form
    const bool isInDoubt = !sent.typed.empty();
    const Json before = edit.sendsAll || isInDoubt ? co_await factsBefore(edit, isInDoubt) : edit.shown;
    sent.typed.push_back(edit.typed);
    const Json facts = withOthersChanges(sent.typed, edit.shown, before), changes = differences(facts, before);
    const auto send = [=] { return edit.send(facts, changes); };
    const auto isDone = [=] { return isEdited(providers, edit, changes, before); };
    memory->edits[key] = sent;
    try {
        if (!changes.empty()) co_await changeOnce(providers, edit.path, send, isDone);
    } catch (const ApiException& failure) {
        if (!failure.isInDoubt) memory->edits.erase(key);
        throw;
    }
    memory->edits.erase(key);
    co_return facts;
}
