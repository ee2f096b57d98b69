#include "app/core/lost_writes.h"

#include "app/core/unanswered_writes.h"

namespace {

constexpr Millis betweenLooks = 2s;

constexpr auto notKnown =
    "La connexion a coupé : on ne sait pas encore si c'est enregistré. Réessayez, Tolvi vérifiera d'abord.";
constexpr auto notRecorded = "La connexion a coupé : rien n'a été enregistré. Réessayez.";
constexpr auto leftOpen =
    "Rien d'autre n'a été enregistré. Votre saisie est peut-être déjà arrivée : vérifiez la liste.";

using Records = std::vector<AnyRecord>;

struct LostWrite {
    AnyWrite write;
    qint64 latestBefore;  // identifiers only grow
    DateTime date;
    double settled;  // the moment from which it can't arrive any more
};

// The newest identifier, read beforehand. It may still be on its way.
struct Preparation {
    Answer<qint64> latest;
    double begun = uptime();
};

// What is known of a place that records are written to.
struct Place {
    std::shared_ptr<const Preparation> prepared = {};
    std::shared_ptr<const LostWrite> lost = {};
    bool operator==(const Place&) const = default;
};
const Provider<std::map<QString, Place>> placesProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);  // another shop's records are no answer
    return std::map<QString, Place>{};
}};

Place placeOf(const Providers& providers, const QString& name) {
    const auto& places = providers.read(placesProvider);
    const auto known = places.find(name);
    return known == places.end() ? Place{} : known->second;
}

void keep(const Providers& providers, const QString& name, Place place) {
    auto places = providers.read(placesProvider);
    places[name] = std::move(place);
    providers.set(placesProvider, std::move(places));
}

// Of an earlier run only the place is known: whatever is there since and like the present one may be it.
std::shared_ptr<const LostWrite> lostBefore(const Providers& providers, const AnyWrite& write) {
    if (const auto lost = placeOf(providers, write.place).lost) return lost;
    const auto interrupted = providers.read(unansweredWritesProvider).ofEarlierRun(write.place);
    if (!interrupted) return nullptr;
    return std::make_shared<const LostWrite>(LostWrite{write, interrupted->latestBefore, interrupted->date, 0});
}

void settle(const Providers& providers, const QString& name) {
    keep(providers, name, {});
    providers.read(unansweredWritesProvider).forget(name);
}

Task<qint64> latestId(AnyWrite write) {
    qint64 latest = 0;
    for (const AnyRecord& record : co_await write.latest()) latest = std::max(latest, record.id);
    co_return latest;
}

// Whatever may be the lost record, as soon as that is sure: a single one that agrees in everything, or all there is
// when nothing can arrive any more.
Task<Records> arrivedSince(std::shared_ptr<const LostWrite> lost) {
    for (;;) {
        const bool isSettled = uptime() >= lost->settled;
        Records alike = co_await lost->write.latest();
        std::erase_if(alike, [&lost](const AnyRecord& record) {
            return record.id <= lost->latestBefore || lost->write.likeness(record) == Likeness::None;
        });
        const bool isFound = alike.size() == 1 && lost->write.likeness(alike.front()) == Likeness::Full;
        if (isFound || isSettled) co_return alike;
        co_await delay(betweenLooks);
    }
}

// What this form has sent may be there for as long as nobody can look.
Task<Records> arrivedOfOwn(std::shared_ptr<const LostWrite> lost) {
    try {
        co_return co_await arrivedSince(lost);
    } catch (const ApiException&) {
    }
    throw ApiException{notKnown};
}

// The one among them that is meant. None when the user wants another one recorded.
Task<std::optional<AnyRecord>> chooseFrom(Providers providers, Records arrived, AnyWrite write, bool isOwnLoss) {
    if (isOwnLoss && arrived.size() == 1 && write.likeness(arrived.front()) == Likeness::Full)
        co_return arrived.front();
    QStringList texts;
    for (const AnyRecord& record : arrived) texts += write.text(record);
    const auto ask = providers.read(lostWriteQuestionProvider);
    const std::optional<int> chosen = ask ? co_await ask(texts) : std::nullopt;
    if (!chosen) throw ApiException{leftOpen};
    co_return *chosen < int(arrived.size()) ? std::optional{arrived[*chosen]} : std::nullopt;
}

void forgetPreparation(const Providers& providers, const QString& name) {
    keep(providers, name, {.lost = placeOf(providers, name).lost});
}

Task<qint64> latestBefore(Providers providers, AnyWrite write) {
    if (write.latestBefore) co_return qint64{*write.latestBefore};
    const auto prepared = placeOf(providers, write.place).prepared;
    forgetPreparation(providers, write.place);  // it is good for one record
    const bool isPrepared = prepared && uptime() - prepared->begun < double(write.preparedFor.count());
    try {
        if (isPrepared) co_return co_await prepared->latest;
    } catch (const ApiException&) {  // that look has failed, the next one may not
    }
    co_return co_await latestId(write);
}

// Without an answer to this look nothing is sent.
Task<qint64> latestBeforeSending(Providers providers, AnyWrite write) {
    try {
        co_return co_await latestBefore(providers, write);
    } catch (const ApiException& failure) {
        ApiException told = failure;
        told.isConnectivity = !failure.statusCode;
        throw told;
    }
}

Task<AnyRecord> sendNoted(AnyWrite write, qint64 before, UnansweredWrites unanswered) {
    unanswered.note(write.place, {before, now()});
    try {
        const AnyRecord recorded = co_await write.send();
        unanswered.forget(write.place);
        co_return AnyRecord{recorded};
    } catch (const ApiException& failure) {
        if (!failure.isInDoubt()) unanswered.forget(write.place);
        throw;
    }
}

}  // namespace

const Provider<LostWriteQuestion> lostWriteQuestionProvider{[](Ref&) { return LostWriteQuestion{}; }};

Task<void> prepareAnyRecord(Providers providers, AnyWrite write) {
    const auto preparation = std::make_shared<const Preparation>();
    keep(providers, write.place, {preparation, placeOf(providers, write.place).lost});
    try {
        preparation->latest.give(co_await latestId(write));
    } catch (...) {
        if (placeOf(providers, write.place).prepared == preparation) forgetPreparation(providers, write.place);
        preparation->latest.fail(std::current_exception());
        throw;
    }
}

Task<AnyRecord> recordAnyOnce(Providers providers, AnyWrite write) {
    if (const auto earlier = lostBefore(providers, write)) {
        const bool isOwnLoss = write.begun && !earlier->date.isBefore(*write.begun);
        const Records arrived = co_await (isOwnLoss ? arrivedOfOwn(earlier) : arrivedSince(earlier));
        if (!arrived.empty()) noteShopDataChange(providers);
        std::optional<AnyRecord> meant;
        if (!arrived.empty()) meant = co_await chooseFrom(providers, arrived, write, isOwnLoss);
        settle(providers, write.place);
        if (meant) co_return *meant;
    }

    const qint64 before = co_await latestBeforeSending(providers, write);
    std::optional<ApiException> failure;
    try {
        co_return co_await sendNoted(write, before, providers.read(unansweredWritesProvider));
    } catch (const ApiException& known) {
        if (!known.isInDoubt()) throw;
        failure = known;
    } catch (const JsonFailure&) {  // it was done, though nobody can read what
    }

    const bool isOver = !failure || failure->statusCode;  // an answer came: nothing is on its way any more
    const double settled = uptime() + (isOver ? 0 : double(lateArrival.count()));
    const auto lost = std::make_shared<const LostWrite>(LostWrite{write, before, now(), settled});
    keep(providers, write.place, {.lost = lost});
    std::optional<Records> arrived;
    try {
        arrived = co_await arrivedSince(lost);
    } catch (const ApiException&) {
    }
    noteShopDataChange(providers);  // the lists tell it, too
    if (!arrived) throw ApiException{notKnown};
    // It stays remembered: the next attempt finds even what came later than that.
    if (arrived->empty()) throw isOver && failure ? *failure : ApiException{notRecorded};
    const auto meant = co_await chooseFrom(providers, *arrived, write, true);
    settle(providers, write.place);
    if (meant) co_return *meant;
    co_return co_await recordAnyOnce(providers, write);
}
