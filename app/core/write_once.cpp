#include "app/core/write_once.h"

#include <QCryptographicHash>

#include "app/core/lost_write_search.h"
#include "app/core/unanswered_writes.h"

namespace {

constexpr Millis betweenLooks = 2s;

constexpr auto notKnown =
    "La connexion a coupé : on ne sait pas encore si c’est enregistré. Réessayez, Tolvi vérifiera d’abord.";
constexpr auto notRecorded = "La connexion a coupé : rien n’a été enregistré. Réessayez.";
constexpr auto notFound = "La connexion a coupé après l’enregistrement : vérifiez la liste avant de recommencer.";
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

// The writes that are noted under one key.
struct WritesAtKey {
    std::shared_ptr<const Preparation> prepared = {};
    std::shared_ptr<const LostWrite> lost = {};
    bool operator==(const WritesAtKey&) const = default;
};
const Provider<std::map<QString, WritesAtKey>> writesByKeyProvider{
    [](Ref&) { return std::map<QString, WritesAtKey>{}; }};

WritesAtKey writesAt(const Providers& providers, const QString& key) {
    const auto& all = providers.read(writesByKeyProvider);
    const auto known = all.find(key);
    return known == all.end() ? WritesAtKey{} : known->second;
}

void setWrites(const Providers& providers, const QString& key, WritesAtKey writes) {
    auto all = providers.read(writesByKeyProvider);
    if (writes == WritesAtKey{})
        all.erase(key);
    else
        all[key] = std::move(writes);
    providers.set(writesByKeyProvider, std::move(all));
}

// Of an earlier run only the key is known: any newer record in the list that is like the present one may be the lost
// one.
std::shared_ptr<const LostWrite> lostBefore(const Providers& providers, const AnyWrite& write) {
    if (const auto lost = writesAt(providers, write.key).lost) return lost;
    const auto interrupted = providers.read(unansweredWritesProvider).ofEarlierRun(write.key);
    if (!interrupted) return nullptr;
    AnyWrite alike = write;
    alike.begun.reset();
    return std::make_shared<const LostWrite>(
        LostWrite{std::move(alike), {interrupted->latestBefore, interrupted->countBefore}, interrupted->date, 0});
}

// Sent since the form was opened. The form tells even when the clock was corrected meanwhile.
bool isOfSameForm(const LostWrite& lost, const AnyWrite& write) {
    return write.begun && (lost.write.begun == write.begun || !lost.date.isBefore(*write.begun));
}

void forgetWrites(const Providers& providers, const QString& key) {
    setWrites(providers, key, {});
    providers.read(unansweredWritesProvider).forget(key);
}

// Nobody can tell yet whether it was recorded.
ApiException leftOpen(const QString& told) {
    ApiException failure{told};
    failure.isLeftOpen = true;
    return failure;
}

// --- Looking for it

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

Task<Records> newAlike(AnyWrite write, ListBefore before) {
    AnyPage page = co_await write.list(1);
    const auto isOld = [&before](const AnyRecord& record) { return record.id <= before.latest; };
    const auto isOther = [&write](const AnyRecord& record) { return write.likeness(record) == Likeness::None; };
    Records found = page.records;
    std::erase_if(found, isOld);
    const qint64 added = page.total - before.count.value_or(page.total), seen = qint64(found.size());
    std::erase_if(found, isOther);
    if (!found.empty() || page.isLast || added <= seen) co_return found;

    // More have come than stand here: the list isn't in the order of entry. The new ones have the highest identifiers.
    found = std::move(page.records);
    for (qint64 number = 2; !page.isLast; ++number) {
        page = co_await write.list(number);
        std::ranges::move(page.records, std::back_inserter(found));
    }
    std::ranges::sort(found, std::greater{}, &AnyRecord::id);
    found.resize(std::min(found.size(), size_t(added)));
    std::erase_if(found, isOther);
    co_return found;
}

// Gives all records that may be the lost one, as soon as one agrees in everything, or no write can arrive any more.
Task<Records> arrivedSince(std::shared_ptr<const LostWrite> lost) {
    for (;;) {
        const bool isOver = uptime() >= lost->latestArrival;
        const Records alike = co_await newAlike(lost->write, lost->before);
        const bool isEqual = alike.size() == 1 && lost->write.likeness(alike.front()) >= Likeness::Twin;
        if (isEqual || isOver) co_return alike;
        co_await delay(betweenLooks);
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
    throw leftOpen(notKnown);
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

// The form may have been changed since the lost write was sent. Not all that it asks for can be read in the record.
bool isAsTyped(const AnyRecord& record, const AnyWrite& write, const LostWrite& lost) {
    return write.body == lost.write.body && write.likeness(record) >= lost.write.likeness(record);
}

std::optional<AnyRecord> surelyOwn(const Records& arrived, const AnyWrite& write, const LostWrite& lost) {
    const auto equal = std::ranges::find_if(arrived, [&](const AnyRecord& record) {
        return write.likeness(record) >= Likeness::Twin && isAsTyped(record, write, lost);
    });
    if (equal == arrived.end() || !lost.before.isKnown) return std::nullopt;
    const bool isUnique = arrived.size() == 1 && write.likeness(*equal) == Likeness::Full;
    return isUnique || lost.isDone ? std::optional{*equal} : std::nullopt;
}

// None when the user wants another one recorded.
Task<std::optional<AnyRecord>> askFor(Providers providers, Records arrived, AnyWrite write,
                                      std::shared_ptr<const LostWrite> lost) {
    std::vector<ArrivedRecord> told;
    for (const AnyRecord& record : arrived) {
        const bool isSame = isAsTyped(record, write, *lost);
        told.push_back({write.text(record), isSame});
    }
    const auto ask = providers.read(lostWriteQuestionProvider);
    const std::optional<int> chosen = ask ? co_await ask(told) : std::nullopt;
    if (!chosen) throw leftOpen(questionLeftOpen);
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
            if (isOwn && lost->isDone) throw leftOpen(notFound);
            co_return Finding{{}, isDeclined};
        }
        std::optional<AnyRecord> meant;
        if (isOwn) meant = surelyOwn(arrived, write, *lost);
        if (!meant) meant = co_await askFor(providers, arrived, write, lost);
        if (meant || uptime() >= lost->latestArrival) co_return Finding{meant, !meant};
        lost = without(arrived, *lost);  // those were somebody else's: the lost one may still come
    }
}

// --- Sending

void forgetPreparation(const Providers& providers, const QString& key) {
    setWrites(providers, key, {.lost = writesAt(providers, key).lost});
}

Task<ListBefore> listBefore(Providers providers, AnyWrite write) {
    if (write.latestBefore) co_return ListBefore{*write.latestBefore};
    const auto prepared = writesAt(providers, write.key).prepared;
    forgetPreparation(providers, write.key);  // it is good for one record
    const bool isPrepared = prepared && uptime() - prepared->begun < double(write.preparedFor.count());
    try {
        if (isPrepared) co_return co_await prepared->list;
    } catch (const ApiException&) {  // that look has failed, the next one may not
    }
    co_return co_await listNow(write);
}

// The write isn't sent unless this look is answered.
Task<ListBefore> listBeforeSending(Providers providers, AnyWrite write) {
    try {
        co_return co_await listBefore(providers, write);
    } catch (const ApiException& failure) {
        ApiException told = failure;
        told.isConnectivity = !failure.statusCode;
        throw told;
    }
}

Task<AnyRecord> sendNoted(AnyWrite write, ListBefore before, UnansweredWrites unanswered) {
    unanswered.note(write.key, {before.latest, now(), before.count});
    try {
        const AnyRecord recorded = co_await write.send();
        unanswered.forget(write.key);
        co_return recorded;
    } catch (const ApiException& failure) {
        if (!failure.isInDoubt()) unanswered.forget(write.key);
        throw;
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
    ApiException unreadable{notFound};
    unreadable.isDone = true;
    return unreadable;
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
    write.key = ownKey(providers, write.key);
    const auto preparation = std::make_shared<const Preparation>();
    setWrites(providers, write.key, {preparation, writesAt(providers, write.key).lost});
    try {
        preparation->list.resolve(co_await listNow(write));
    } catch (...) {
        if (writesAt(providers, write.key).prepared == preparation) forgetPreparation(providers, write.key);
        preparation->list.reject(std::current_exception());
        throw;
    }
}

namespace {

// On a poor line the user may have left, or gone to another shop, while a write is prepared or looked for. It must not
// go on in somebody else's name.
template <class Result, class... Arguments>
std::function<Result(Arguments...)> whileSameOwner(const std::function<bool()>& isSameOwner,
                                                   std::function<Result(Arguments...)> call) {
    return [=](Arguments... arguments) {
        if (isSameOwner()) return call(arguments...);
        ApiException failure{"Vous avez changé de compte ou de boutique entre-temps : rien n’a été enregistré."};
        failure.isConnectivity = true;
        throw failure;
    };
}

Task<AnyRecord> recordAtKey(Providers providers, AnyWrite write) {
    if (const auto earlier = lostBefore(providers, write)) {
        const Finding found = co_await findLost(providers, earlier, write, isOfSameForm(*earlier, write));
        forgetWrites(providers, write.key);
        if (found.meant) co_return *found.meant;
    }

    const ListBefore before = co_await listBeforeSending(providers, write);
    std::exception_ptr failure;
    try {
        co_return co_await sendNoted(write, before, providers.read(unansweredWritesProvider));
    } catch (const ApiException& known) {
        if (!known.isInDoubt()) throw;
        failure = std::current_exception();
    } catch (const JsonFailure&) {
        failure = std::current_exception();
    }

    const ApiException loss = lossOf(failure);
    const bool isOver = loss.isDone || loss.statusCode;  // nothing is on its way any more
    const double latestArrival = uptime() + (isOver ? 0 : double(lateArrival.count()));
    const auto lost = std::make_shared<const LostWrite>(LostWrite{write, before, now(), latestArrival, loss.isDone});
    setWrites(providers, write.key,
              {.lost = lost});  // the next attempt finds the record even if it arrives later than that
    const Finding found = co_await findLost(providers, lost, write, true);
    if (!found.meant && !found.isDeclined)
        throw loss.statusCode ? loss : loss.mayStillCome ? leftOpen(notKnown) : ApiException{notRecorded};
    forgetWrites(providers, write.key);
    if (found.meant) co_return *found.meant;
    co_return co_await recordAtKey(providers, write);
}

}  // namespace

Task<AnyRecord> recordAnyOnce(Providers providers, AnyWrite write) {
    const QString own = ownKey(providers, write.key);
    const auto isSameOwner = [=, key = write.key] { return ownKey(providers, key) == own; };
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

Task<std::any> changeAnyOnce(Providers providers, QString key, std::function<Task<std::any>()> send,
                             std::function<Task<std::any>()> changed) {
    const auto sendIt = [](auto send) -> Task<AnyRecord> { co_return AnyRecord{1, co_await send()}; };
    const auto look = [](auto changed) -> Task<AnyPage> {
        const std::any now = co_await changed();
        co_return now.has_value() ? AnyPage{{{1, now}}, 1} : AnyPage{};
    };
    const AnyWrite change{.key = key,
                          .send = [=] { return sendIt(send); },
                          .list = [=](qint64) { return look(changed); },
                          .likeness = [](const AnyRecord&) { return Likeness::Full; },
                          .text = [](const AnyRecord&) { return QString{}; },
                          .begun = DateTime::from(QDateTime::fromSecsSinceEpoch(0)),  // whoever wanted it
                          .preparedFor = 0ms,
                          .latestBefore = 0};
    co_return (co_await recordAnyOnce(providers, change)).record;
}

namespace {

Task<std::any> sendChange(Providers providers, ApiWrite change) {
    co_await sendUnread(providers, change);
    co_return std::any{true};
}

Task<std::any> trueOrNothing(Condition condition) { co_return co_await condition() ? std::any{true} : std::any{}; }

}  // namespace

Task<void> changeOnce(Providers providers, ApiWrite change, Condition isDone) {
    // Each kind of change has a key of its own. It is kept on disk, where nobody is to read what was changed.
    const QByteArray wish = QCryptographicHash::hash(writeJson(change.body), QCryptographicHash::Sha256).toHex();
    const QString key = change.method + ' ' + change.path + ' ' + wish;
    co_await changeAnyOnce(
        providers, key, [=] { return sendChange(providers, change); }, [=] { return trueOrNothing(isDone); });
}

namespace {

// True when the service has no such record.
Task<bool> isNotFound(Task<void> request) {
    constexpr int notFound = 404;
    try {
        co_await request;
    } catch (const ApiException& failure) {
        if (failure.statusCode != notFound) throw;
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
