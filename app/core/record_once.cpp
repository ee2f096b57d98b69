#include <QScopeGuard>
#include <set>

#include "app/core/lost_writes.h"
#include "app/core/unanswered_writes.h"
#include "app/core/write_once.h"

namespace {

using Records = std::vector<AnyRecord>;

// A record that was sent, for as long as nobody can tell what has become of it.
struct SentRecord {
    AnyWrite write;
    UnansweredWrite before;                 // the list, when it was sent
    std::optional<Providers> sender = {};   // none: an earlier run
    std::optional<ApiException> loss = {};  // none while its answer is awaited
    double latestArrival = 0;               // from then on it can no longer come
    std::optional<Records> arrived = {};    // all that may be it, once it can't
};
using Sent = std::shared_ptr<SentRecord>;

// How the list was before a write, read beforehand. The answer may still be on its way; none when that look fails.
struct Preparation {
    Promise<std::optional<UnansweredWrite>> list;
    double begun = uptime();
};

// What this run knows of the records under one key.
struct Book {
    std::vector<Sent> sent;  // oldest first
    std::set<qint64> known;  // to the user: none of them is taken for what was lost
    std::optional<Preparation> preparation;
};

// By the keys of their writes.
using Books = std::map<QString, std::shared_ptr<Book>>;
const Provider<std::shared_ptr<Books>> booksProvider{[](Ref&) { return std::make_shared<Books>(); }};

std::shared_ptr<Book> bookOf(const Providers& providers, const QString& key) {
    auto& book = (*providers.read(booksProvider))[key];
    if (!book) book = std::make_shared<Book>();
    return book;
}

// --- Looking for a record

Task<UnansweredWrite> listNow(AnyWrite write) {
    UnansweredWrite list{0, now()};
    try {
        const AnyPage page = co_await write.list(1);
        for (const AnyRecord& record : page.records) list.latestBefore = std::max(list.latestBefore, record.id);
        list.countBefore = page.total;
    } catch (const JsonFailure&) {  // whatever is there then counts as new
    } catch (const ApiException& failure) {
        throw beforeSending(failure);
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
        const qint64 first = std::max<qint64>(pagesSince - mostPages + 2, 1);
        for (qint64 read = 1; !page.isLast && read < mostPages; ++read) {
            page = co_await write.list(first + read);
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

// --- Sending a new record

// One press on a form's button.
class Recording {
public:
    Recording(const Providers& providers, AnyWrite write)
        : providers_{providers}, write_{std::move(write)}, book_{bookOf(providers, write_.key)} {}

    Task<AnyRecord> run() {
        for (const Sent& lost : lostBefore())
            if (const auto found = co_await find(lost)) co_return *found;

        const auto sent = own_ = std::make_shared<SentRecord>(write_, co_await listBefore(), providers_);
        book_->sent.push_back(sent);
        noteOldest();
        const auto recorded = std::make_shared<std::optional<AnyRecord>>();
        sent->loss = co_await lossOf(keepResult(write_.send(), recorded));
        if (!sent->loss) book_->known.insert((*recorded)->id);
        if (!sent->loss || !sent->loss->isInDoubt) settle(sent);
        if (!sent->loss) co_return **recorded;
        const ApiException loss = *sent->loss;
        if (!loss.isInDoubt) throw loss;

        sent->latestArrival = uptime() + (loss.isDone || loss.statusCode ? 0 : double(lateArrival.count()));
        wantsAnother_ = false;
        if (const auto found = co_await find(sent)) co_return *found;
        if (wantsAnother_) co_return co_await run();
        if (loss.mayStillCome) {  // the next attempt looks again
            sent->arrived.reset();
            book_->sent.push_back(sent);
        }
        throw withoutEffect(loss);
    }

    // The user hears of what was lost, and not again when the program starts.
    void noteTold() const {
        for (const Sent& each : book_->sent) each->before.isTold = each->loss.has_value();
        noteOldest();
    }

private:
    bool isOfThisForm(const Sent& sent) const {
        return sent == own_ || (write_.begun && sent->write.begun == write_.begun);
    }

    // Who writes with the list in sight, as in a conversation, knows what has become of what another form has sent, or
    // an earlier run of the program.
    std::vector<Sent> lostBefore() const {
        const auto earlier = write_.latestBefore ? std::nullopt : unanswered_.takeOfEarlierRun(write_.key);
        if (earlier) {
            const auto any = [](const AnyRecord&) { return Likeness::Similar; };
            book_->sent.insert(book_->sent.begin(), std::make_shared<SentRecord>(AnyWrite{.likeness = any}, *earlier,
                                                                                 std::nullopt, notKnownYet()));
        }
        std::vector<Sent> lost = book_->sent;
        std::erase_if(lost,
                      [&](const Sent& each) { return !each->loss || (write_.latestBefore && !isOfThisForm(each)); });
        for (const Sent& each : lost)  // nobody is answered any more in the name of who has left
            if (!each->sender || !each->sender->isOwnerHere()) each->write.list = write_.list;
        return lost;
    }

    // The write isn't sent unless this look is answered.
    Task<UnansweredWrite> listBefore() const {
        constexpr double aWhile = 60'000;  // later, colleagues may have recorded much that is like it
        if (write_.latestBefore) co_return UnansweredWrite{*write_.latestBefore, now()};
        const auto prepared = std::exchange(book_->preparation, {});  // for one record
        if (prepared && uptime() - prepared->begun < aWhile)
            if (const auto list = co_await prepared->list) co_return *list;
        co_return co_await listNow(write_);
    }

    // The program may be ended at any moment. The next run has to know since when something may have arrived, and
    // whether the user has heard of it all. What an earlier run has lost is noted until a look for it succeeds.
    void noteOldest() const {
        const auto& sent = book_->sent;
        const auto oldest = std::ranges::find_if(sent, [](const Sent& each) { return each->sender || !each->arrived; });
        if (oldest == sent.end()) return unanswered_.forget(write_.key);
        UnansweredWrite note = (*oldest)->before;
        note.isTold = std::ranges::all_of(sent, [](const Sent& each) { return each->before.isTold; });
        unanswered_.note(write_.key, note);
    }
    void settle(const Sent& sent) const {
        std::erase(book_->sent, sent);
        if (book_->sent.empty()) book_->known.clear();
        noteOldest();
    }

    // Gives the record if the lost one turns out to be this. Another form's stays in doubt: it may be typed again.
    Task<std::optional<AnyRecord>> find(Sent lost) {
        std::optional<AnyRecord> meant;
        while (!meant) {
            Records arrived = co_await lookFor(lost);
            const auto isOther = [this](const AnyRecord& each) { return write_.likeness(each) == Likeness::None; };
            if (!isOfThisForm(lost)) std::erase_if(arrived, isOther);
            if (arrived.empty()) break;
            meant = co_await meantAmong(arrived, lost);
            wantsAnother_ = !meant;
            for (const AnyRecord& each : meant ? Records{*meant} : arrived) book_->known.insert(each.id);
        }
        if (isOfThisForm(lost) || (lost->arrived && unknownOf(*lost->arrived).empty())) settle(lost);
        co_return meant;
    }

    // Gives all records that may be the lost one, as soon as one agrees in everything, or it can't arrive any more.
    // What this form has sent may be there, as long as no look at the service succeeds.
    Task<Records> lookFor(Sent lost) {
        constexpr qint64 pagesAtLast = 6;
        if (lost->arrived) co_return unknownOf(*lost->arrived);
        providers_.set(soughtRecordProvider, write_.key);
        const auto end = qScopeGuard([this] {
            providers_.set(soughtRecordProvider, QString{});
            noteShopDataChange(providers_, write_.key.section(' ', 1));  // the screens may show old data
        });
        for (Millis pause = 1s;; pause += 1s) {
            const bool isLast = uptime() >= lost->latestArrival;
            const auto alike = std::make_shared<std::optional<Records>>();
            if (const auto failure =
                    co_await lossOf(keepResult(newAlike(lost->write, lost->before, isLast ? pagesAtLast : 1), alike)))
                throw isOfThisForm(lost) ? notKnownYet() : beforeSending(*failure);
            if (isLast) lost->arrived = *alike;
            const Records found = unknownOf(**alike);
            if (isLast || (found.size() == 1 && lost->write.likeness(found.front()) >= Likeness::Equal))
                co_return found;
            co_await delay(pause);
        }
    }
    Records unknownOf(Records records) const {
        std::erase_if(records, [this](const AnyRecord& each) { return book_->known.contains(each.id); });
        return records;
    }

    // The form may have been changed since the lost write was sent. Not all that it asks for can be read in the record.
    bool isAsTyped(const AnyRecord& record, const Sent& lost) const {
        return !isOfThisForm(lost) ||
               (write_.body == lost->write.body && write_.likeness(record) >= lost->write.likeness(record));
    }

    // Where a look can't tell, the user does: none for another one.
    Task<std::optional<AnyRecord>> meantAmong(Records arrived, Sent lost) const {
        const Likeness proof = lost->loss->isDone ? Likeness::Equal : Likeness::Unmistakable;
        const auto isProven = [&](const AnyRecord& each) { return write_.likeness(each) >= proof; };
        const auto proven = std::ranges::find_if(arrived, isProven);
        if (isOfThisForm(lost) && std::ranges::count_if(arrived, isProven) == 1 && isAsTyped(*proven, lost))
            co_return *proven;
        std::vector<ArrivedRecord> told;
        for (const AnyRecord& record : arrived) told.push_back({write_.text(record), isAsTyped(record, lost)});
        const auto ask = providers_.read(lostWriteQuestionProvider);
        const std::optional<int> chosen = ask ? co_await ask(told) : std::nullopt;
        if (!chosen)
            throw ApiException::inDoubt(
                "Rien d’autre n’a été enregistré. Votre saisie est peut-être déjà arrivée : vérifiez la liste.");
        co_return *chosen < int(arrived.size()) ? std::optional{arrived[*chosen]} : std::nullopt;
    }

    const Providers providers_;
    const AnyWrite write_;
    const std::shared_ptr<Book> book_;
    const UnansweredWrites unanswered_ = providers_.read(unansweredWritesProvider);
    Sent own_;                   // the latest
    bool wantsAnother_ = false;  // than what was found
};

}  // namespace

const Provider<QString> soughtRecordProvider{[](Ref&) { return QString{}; }};

const Provider<LostWriteQuestion> lostWriteQuestionProvider{[](Ref&) { return LostWriteQuestion{}; }};

Task<void> prepareAnyRecord(Providers providers, AnyWrite write) {
    const Preparation preparation;
    bookOf(providers, ownKey(providers, write.key))->preparation = preparation;
    std::optional<UnansweredWrite> list;
    try {
        list = co_await listNow(write);
    } catch (const std::exception&) {  // the next look may not fail
    }
    preparation.list.resolve(list);
}

Task<AnyRecord> recordAnyOnce(Providers providers, AnyWrite write) {
    write.key = ownKey(providers, write.key);
    Recording recording{providers, write};
    try {
        co_return co_await recording.run();
    } catch (const ApiException&) {
        if (providers.isOwnerHere()) recording.noteTold();
        throw;
    }
}
