/*
 * Switches likes, favourites and follows on and off, showing the new state before the service has
 * confirmed it. Marks changed here are held in one shared map, and markProvider prefers them to
 * what a loaded record tells. toggleMark stores the wish, sends it, and goes on until the last
 * confirmed state equals the stored one; a failure puts the confirmed state back. The isChanging
 * flag in the map ensures that one task at a time works on a mark.
 */
#include "app/network/services/marks.h"

#include "app/core/session_store.h"
#include "app/core/write_once.h"
#include "app/network/services/market.h"
#include "app/network/services/shops.h"

namespace {

using Marks = std::map<std::pair<MarkKind, qint64>, Mark>;
// Watching the client empties the map when the client changes, so that marks fall back to what the
// records tell.
const Provider<Marks> toggledMarksProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    return Marks{};
}};

void storeMark(const Providers& providers, const Mark& mark) {
    Marks marks = providers.read(toggledMarksProvider);
    marks[{mark.kind, mark.of}] = mark;
    providers.set(toggledMarksProvider, std::move(marks));
}

QString pathOf(const Mark& mark) {
    static const std::map<MarkKind, QString> paths{{MarkKind::Like, "/publications/%1/reaction"},
                                                   {MarkKind::Favourite, "/publications/%1/favori"},
                                                   {MarkKind::Follow, "/boutiques/%1/suivre"}};
    // at() throws for a kind that is not in the table, so a new MarkKind needs its path here.
    return paths.at(mark.kind).arg(mark.of);
}

Task<Mark> send(Providers providers, Mark mark) {
    const ApiWrite write{.method = mark.isSet ? "POST" : "DELETE", .path = pathOf(mark), .isOutsideShopData = true};
    const Json answer = co_await ApiClient{providers}.send(write);
    if (mark.kind == MarkKind::Like)
        mark.count = wholeNumber(jsonAt(jsonAt(answer, "data"), "reactions")).value_or(mark.count);
    co_return mark;
}

Task<Mark> markNow(Providers providers, Mark mark) {
    const ApiClient client{providers};
    if (mark.kind == MarkKind::Follow)
        co_return followOf(co_await client.getFresh<VitrineModel>(QString{"/boutiques/%1"}.arg(mark.of)));
    const auto listing = co_await client.getFresh<PublicationModel>(QString{"/publications/%1"}.arg(mark.of));
    co_return mark.kind == MarkKind::Like ? likeOf(listing) : favouriteOf(listing);
}

// Gives the service's own mark when it already stands as wanted, and none otherwise. changeOnce
// gets this as its way to find out whether the change has been made.
Task<std::optional<Mark>> onceToggled(Providers providers, Mark wanted) {
    const Mark now = co_await markNow(providers, wanted);
    co_return now.isSet == wanted.isSet ? std::optional{now} : std::nullopt;
}

Mark toggled(Mark mark) {
    mark.isSet = !mark.isSet;
    // Works out the count ahead of the answer: 4 becomes 5 when set and 3 when unset. It stops at
    // 0, since the told count may be missing and stand at 0 while the mark is set.
    mark.count = std::max<qint64>(mark.count + (mark.isSet ? 1 : -1), 0);
    mark.isChanging = true;
    return mark;
}

}  // namespace

Mark likeOf(const PublicationModel& listing) {
    return {MarkKind::Like, listing.id, listing.aReagi, listing.engagement ? listing.engagement->reactions : 0};
}
Mark favouriteOf(const PublicationModel& listing) { return {MarkKind::Favourite, listing.id, listing.enFavori}; }
Mark followOf(const VitrineModel& shop) { return {MarkKind::Follow, shop.boutique.id, shop.suivie}; }

const Provider<Mark, Mark> markProvider{[](Ref& ref, const Mark& told) {
    const Marks& marks = ref.watch(toggledMarksProvider);
    // Kind and id alone make the key, so each record that tells of the same mark finds the same
    // entry, however old its own state is.
    const auto known = marks.find({told.kind, told.of});
    return known == marks.end() ? told : known->second;
}};

void noteMark(const Providers& providers, const Mark& told) {
    // While a change is under way, a told state may be older than the user's wish and must not
    // replace it.
    if (!providers.read(markProvider, told).isChanging) storeMark(providers, told);
}

Task<void> toggleMark(Providers providers, Mark told) {
    // From here on, settled is the last confirmed state, while the map holds the wish. The two
    // must be kept apart for the loop and for the way back.
    Mark settled = providers.read(markProvider, told);
    storeMark(providers, toggled(settled));
    if (settled.isChanging) co_return;  // the task that is under way will send this change, too
    const int session = providers.read(sessionRevisionProvider);
    // After a new sign-in these marks belong to somebody else.
    const auto isOver = [&] { return providers.read(sessionRevisionProvider) != session; };
    // Suppose an unset mark is pressed, then pressed again during the sending. The first round
    // confirms it as set, the map says unset, and a second round sends the removal. With a third
    // press in the first round, both agree and nothing more is sent.
    for (Mark wanted = toggled(settled); wanted.isSet != settled.isSet; wanted = providers.read(markProvider, told)) {
        const RecordChange<Mark> change{.path = pathOf(wanted),
                                        .send = [=] { return send(providers, wanted); },
                                        .changed = [=] { return onceToggled(providers, wanted); }};
        try {
            settled = co_await changeOnce(providers, change);
        } catch (...) {
            if (isOver()) throw;
            // Goes back to the last confirmed state, not to the one before the first press.
            // Clearing the flag lets the next press start a new task.
            settled.isChanging = false;
            storeMark(providers, settled);
            throw;
        }
        if (isOver()) co_return;
    }
    settled.isChanging = false;
    storeMark(providers, settled);
    // Likes and favourites end here, as the map already shows their new state. A follow also makes
    // shop data out of date.
    if (settled.kind != MarkKind::Follow) co_return;
    providers.invalidate(shopPageProvider, settled.of);
    // It tells how many users follow each shop.
    providers.invalidate(directoryProvider, providers.read(shopSearchProvider));
}
