/*
 * Tests the store of values that are computed or loaded on demand and made again when a source
 * changes. Each test has its own Providers, while the sources, counters and switches at namespace
 * level are shared, so tests that check a counter set it back first. Loaders wait on the clock,
 * and a ManualClock lets a test move time by hand: read or listen starts the work, advance lets
 * its answer arrive, and the next read shows it.
 */
#include "engine/providers.h"

#include <gmock/gmock.h>

#include "engine/clock.h"

using testing::ElementsAre;

namespace {

const Provider<int> price{[](Ref&) { return 100; }};
const Provider<int> quantity{[](Ref&) { return 2; }};
int timesTotalled = 0;
const Provider<int> total{[](Ref& ref) {
    ++timesTotalled;
    return ref.watch(price) * ref.watch(quantity);
}};
const Provider<bool> isExpensive{[](Ref& ref) { return ref.watch(total) > 500; }};

// Answers in the order of the waits, not of the questions.
const Loader<QString, int> slowName{[](Ref ref, int id) -> Task<QString> {
    // The price sets the wait, so changing it both asks again and lets a later question be
    // answered before an earlier one.
    const int wait = ref.watch(price);
    co_await delay(Millis{wait});
    if (id < 0) throw std::runtime_error{"no such name"};
    co_return QString("name %1 at %2").arg(id).arg(wait);
}};

}  // namespace

TEST(Providers, MakeAValueOnceAndAgainOnlyWhenASourceChanged) {
    const Providers shop;
    timesTotalled = 0;
    EXPECT_EQ(shop.read(total), 200);
    EXPECT_EQ(shop.read(total), 200);
    EXPECT_EQ(timesTotalled, 1);

    shop.set(quantity, 3);
    EXPECT_EQ(timesTotalled, 1) << "made when read, not when changed";
    EXPECT_EQ(shop.read(total), 300);

    shop.set(quantity, 3);
    EXPECT_EQ(shop.read(total), 300);
    EXPECT_EQ(timesTotalled, 2) << "the same value changes nothing";
}

TEST(Providers, TellListenersOnceATurnAndOnlyOfAnotherValue) {
    const Providers shop;
    std::vector<bool> told;
    const auto subscription = shop.listen([&] { told.push_back(shop.read(isExpensive)); }, isExpensive);
    shop.set(quantity, 4);
    shop.flush();
    EXPECT_TRUE(told.empty()) << "400 is still cheap";
    shop.set(quantity, 8);
    // Two changes before one flush: 8 * 200 = 1,600 is told once, as true.
    shop.set(price, 200);
    shop.flush();
    EXPECT_THAT(told, ElementsAre(true));
}

TEST(Providers, ALoaderDropsALateAnswerAndKeepsItsLastDataWhileTheSameIsAsked) {
    ManualClock clock;
    const Providers shop;
    // The first question waits 300 ms, the second only 50, so the answer for 50 comes first and
    // the one for 300 falls due during the second advance.
    shop.set(price, 300);
    EXPECT_FALSE(shop.read(slowName, 7).hasData());
    shop.set(price, 50);
    shop.read(slowName, 7);
    clock.advance(60ms);
    EXPECT_EQ(*shop.read(slowName, 7), "name 7 at 50");
    clock.advance(300ms);
    EXPECT_EQ(*shop.read(slowName, 7), "name 7 at 50") << "the first answer came too late";

    shop.invalidate(slowName, 7);
    EXPECT_TRUE(shop.read(slowName, 7).isLoading);
    EXPECT_EQ(*shop.read(slowName, 7), "name 7 at 50");

    EXPECT_FALSE(shop.read(slowName, -1).hasFailed());
    clock.advance(60ms);
    EXPECT_TRUE(shop.read(slowName, -1).hasFailed());
}

TEST(Providers, NobodySeesWhatWasLoadedForSomebodyElse) {
    ManualClock clock;
    const Providers shop;
    shop.read(slowName, 7);
    clock.advance(100ms);
    ASSERT_TRUE(shop.read(slowName, 7).hasData());

    shop.changeOwner();
    EXPECT_TRUE(shop.read(slowName, 7).hasData()) << "it doesn't depend on the user";
    // slowName has no remote source, so its data outlive the change of owner. Once invalidated,
    // though, they are no longer shown while loading, as they were loaded for the owner before.
    shop.invalidate(slowName, 7);
    EXPECT_FALSE(shop.read(slowName, 7).hasData());
    clock.advance(100ms);
    // These data were loaded for the present owner, so the same call keeps them in sight.
    shop.invalidate(slowName, 7);
    EXPECT_TRUE(shop.read(slowName, 7).hasData());
}

namespace {

bool areGoodsLost = false;
const Provider<int> depot{[](Ref&) { return 1; }}, goodsRevision{countedChanges};
const Loader<QString> depotName{[](Ref ref) -> Task<QString> { co_return QString{"depot %1"}.arg(ref.watch(depot)); }};
const Loader<QString> goods{[](Ref ref) -> Task<QString> {
    ref.watch(goodsRevision);
    const QString name = co_await ref.watchLoaded(depotName);
    co_await delay(100ms);
    if (areGoodsLost) throw std::runtime_error{"nobody answers"};
    co_return "goods of " + name;
}};

}  // namespace

TEST(Providers, DataStaysWhileTheSameIsAskedAndGoesWithTheQuestion) {
    ManualClock clock;
    const Providers shop;
    // Data are looked at before failure, so a reload that failed over kept data still gives the
    // old text.
    const auto shownAfter = [&](Millis wait) {
        shop.read(goods);
        clock.advance(wait);
        const auto& now = shop.read(goods);
        return now.hasData() ? *now : QString{now.hasFailed() ? "failed" : "loading"};
    };
    areGoodsLost = false;
    EXPECT_EQ(shownAfter(100ms), "goods of depot 1");
    const DateTime loaded = now();

    areGoodsLost = true;
    // Runs the loader again for the same depot: the old goods stay in sight during the wait and
    // after the failure, and oldSince is the time they were loaded.
    shop.set(goodsRevision, 1);
    EXPECT_EQ(shownAfter(0ms), "goods of depot 1");
    EXPECT_EQ(shownAfter(100ms), "goods of depot 1");
    EXPECT_TRUE(shop.read(goods).hasFailed());
    EXPECT_EQ(shop.read(goods).oldSince, loaded);
    shop.invalidate(goods);
    EXPECT_EQ(shop.read(goods).oldSince, loaded) << "it is still old while it is tried again";

    // With another depot the goods kept so far answer another question, so they are dropped and a
    // failure leaves nothing to show.
    shop.set(depot, 2);
    shop.set(goodsRevision, 2);
    EXPECT_EQ(shownAfter(0ms), "loading");
    EXPECT_EQ(shownAfter(100ms), "failed");
    areGoodsLost = false;
    shop.invalidate(goods);
    EXPECT_EQ(shownAfter(100ms), "goods of depot 2");
    EXPECT_EQ(shop.read(goods).oldSince, std::nullopt);
}

TEST(Providers, LoadWaitsForTheDataOrTheFailure) {
    ManualClock clock;
    const Providers shop;
    QString seen;
    // The lambda is gone after this statement, while its coroutine is still waiting, so what it
    // needs comes as parameters, which live in its frame, and not as captures.
    start([](Providers shop, QString* seen) -> Task<void> {
        *seen = co_await shop.load(slowName, 1);
        try {
            co_await shop.load(slowName, -1);
        } catch (const std::exception& failure) {
            *seen += ", then " + QString{failure.what()};
        }
    }(shop, &seen));
    clock.advance(100ms);
    EXPECT_EQ(seen, "name 1 at 100");
    clock.advance(100ms);
    EXPECT_EQ(seen, "name 1 at 100, then no such name");
}

namespace {

// With 2 pieces it gives 300, which isCheap does not count as cheap; with 3 it gives 200, and with
// 0 it throws.
const Provider<int> pricePerPiece{[](Ref& ref) {
    if (ref.watch(quantity) == 0) throw std::runtime_error{"nothing to share"};
    return 600 / ref.watch(quantity);
}};
const Provider<bool> isCheap{[](Ref& ref) { return ref.watch(pricePerPiece) < 300; }};
extern const Provider<int> egg;
const Provider<int> hen{[](Ref& ref) { return ref.watch(egg) + ref.watch(price); }};
const Provider<int> egg{[](Ref& ref) { return ref.watch(hen); }};
const Provider<QString, int> labelOf{
    [](Ref&, const int& id) { return QString{"a label long enough for the heap %1"}.arg(id); }};

}  // namespace

TEST(Providers, AFailureIsAValueLikeAnother) {
    const Providers shop;
    int told = 0;
    const auto subscription = shop.listen([&] { ++told; }, isCheap);
    EXPECT_FALSE(shop.read(isCheap));
    // isCheap fails through pricePerPiece. The listener hears of it as of any other new value, and
    // again when 3 pieces make it true, hence two calls.
    shop.set(quantity, 0);
    shop.flush();
    EXPECT_THROW(shop.read(isCheap), std::runtime_error);
    shop.set(quantity, 3);
    shop.flush();
    EXPECT_TRUE(shop.read(isCheap));
    EXPECT_EQ(told, 2);

    EXPECT_THROW(shop.read(hen), std::logic_error) << "each needs the other first";
    shop.set(price, 5);
    EXPECT_THROW(shop.read(egg), std::logic_error);
}

TEST(Providers, WhatWasReadHoldsWhileOtherKeysAreRead) {
    const Providers shop;
    // Addresses and not copies: values that moved while further keys were added would leave the
    // earlier pointers dangling.
    std::vector<const QString*> labels;
    for (int id = 0; id < 200; ++id) labels.push_back(&shop.read(labelOf, id));
    for (int id = 0; id < 200; ++id) EXPECT_TRUE(labels[id]->endsWith(QString::number(id)));
}

TEST(Providers, DataGivenToALoaderIsSeenWhileItsFirstReaderWaits) {
    ManualClock clock;
    static int requests;
    requests = 0;
    static const Loader<int> debt{[](Ref) -> Task<int> {
        ++requests;
        co_await delay(10ms);
        co_return 25000;
    }};
    const Providers shop;
    // Data given from outside don't start the loader. The first read does, and shows 40,000 until
    // the answer 10 ms later.
    shop.setData(debt, 40000);
    EXPECT_EQ(requests, 0) << "nobody has asked for it";
    EXPECT_EQ(*shop.read(debt), 40000);
    clock.advance(10ms);
    EXPECT_EQ(*shop.read(debt), 25000);
}

namespace {

int timesAsked = 0;
bool isDown = false;
// stock watches this for its mark, not for its value. After a change of owner there is nothing of
// stock to peek at, while slowName, which watches no such source, keeps its data.
const Provider<int> service{[](Ref& ref) {
    ref.markRemote();
    return 0;
}};
const Loader<int> stock{[](Ref ref) -> Task<int> {
    ref.watch(service);
    ++timesAsked;
    co_await delay(100ms);
    // Looked at after the wait, so the outcome depends on isDown when the answer falls due, not
    // when it was asked for.
    if (isDown) throw std::runtime_error{"nobody answers"};
    co_return 7;
}};
const Provider<int> stockShown{[](Ref& ref) {
    const auto& loaded = ref.watch(stock);
    return loaded.hasData() ? *loaded : 0;
}};

}  // namespace

TEST(Providers, WhatCameForSomebodyElseIsInNobodysHand) {
    ManualClock clock;
    const Providers shop;
    shop.read(stock);
    clock.advance(100ms);
    EXPECT_TRUE(shop.peek(stock)->hasData());
    shop.changeOwner();
    EXPECT_FALSE(shop.peek(stock)) << "it can't be kept for the next";
}

TEST(Providers, WhatOthersChangeIsLoadedAgainForWhoeverComesBackToIt) {
    ManualClock clock;
    const Providers shop;
    timesAsked = 0, isDown = false;
    const auto begin = [&] { return shop.listen([] {}, stockShown); };
    Subscription screen = begin();
    clock.advance(1min);
    const Subscription other = begin();
    EXPECT_EQ(timesAsked, 1) << "somebody was there all the time";

    const auto comeBackAfter = [&](Millis absence) {
        // A first visit loads data that are old by now. It ends before the absence, so the second
        // subscription is a return to stock, made while stockShown is still being listened to.
        Subscription again = shop.listen([] {}, stock);
        again = {};
        clock.advance(absence);
        again = shop.listen([] {}, stock);
        clock.advance(100ms);
        return timesAsked;
    };
    EXPECT_EQ(comeBackAfter(1s), 2) << "a minute old by then, and young the second time";
    EXPECT_EQ(comeBackAfter(5s), 3);
    shop.loadAgainWhatIsOld();
    clock.advance(100ms);
    EXPECT_EQ(timesAsked, 3);
    shop.loadAgainWhatIsWatched();
    // The second call comes while the first request is on its way and adds none.
    shop.loadAgainWhatIsWatched();
    clock.advance(100ms);
    EXPECT_EQ(timesAsked, 4);
}

TEST(Providers, TellWhenTheOldestDataCameThatIsShownAndCannotBeRenewed) {
    ManualClock clock;
    const Providers shop;
    isDown = false;
    std::optional<DateTime> told;
    const Subscription notice = shop.listen([&] { told = shop.read(oldestShownProvider); }, oldestShownProvider);
    Subscription screen = shop.listen([] {}, stock);
    clock.advance(100ms);
    const DateTime loaded = now();
    isDown = true;
    clock.advance(1min);
    shop.loadAgainWhatIsWatched();
    clock.advance(100ms);
    EXPECT_EQ(told, loaded);
    // With its last listener gone stock is no longer shown, so the notice is taken back; the data
    // are kept and bring the same date when they are listened to again.
    screen = {};
    clock.advance(1ms);
    EXPECT_EQ(told, std::nullopt) << "nobody sees it any more";
    screen = shop.listen([] {}, stock);
    clock.advance(1ms);
    EXPECT_EQ(told, loaded);
    isDown = false;
    shop.loadAgainWhatIsWatched();
    clock.advance(100ms);
    EXPECT_EQ(told, std::nullopt);
}

TEST(Providers, WhatIsMadeOfOldDataBeginsWithThoseOfNow) {
    ManualClock clock;
    const Providers shop;
    timesAsked = 0, isDown = false;
    static const Loader<int> pricesOfStock{
        [](Ref ref) -> Task<int> { co_return 100 * co_await ref.watchLoaded(stock); }};
    const auto openedAfter = [&](Millis absence, const auto& shown) {
        clock.advance(absence);
        const Subscription screen = shop.listen([] {}, shown);
        clock.advance(100ms);
        return timesAsked;
    };
    EXPECT_EQ(openedAfter(0s, stock), 1);
    EXPECT_EQ(openedAfter(1s, pricesOfStock), 1) << "young enough";
    // Listening to what is made of stock renews stock too, through a provider as here or a loader
    // as in the next line; each return after five seconds costs one request.
    EXPECT_EQ(openedAfter(5s, stockShown), 2);
    EXPECT_EQ(openedAfter(5s, pricesOfStock), 3);
    EXPECT_EQ(*shop.read(pricesOfStock), 700);
}

TEST(Providers, WhatTakesLongIsMadeOnceOfDataThatAreUsedTwice) {
    ManualClock clock;
    const Providers shop;
    timesAsked = 0, isDown = false;
    static const Loader<int> slowList{[](Ref ref) -> Task<int> {
        const int count = co_await ref.watchLoaded(stock);
        co_await delay(5s);
        co_return count;
    }};
    static const Loader<int> both{[](Ref ref) -> Task<int> {
        const int count = co_await ref.watchLoaded(slowList);
        // stock arrives after 100 ms and slowList 5 s later, so stock is by now as old as data
        // that are asked for again in the tests above. It must be used here without a second
        // request.
        co_return count + co_await ref.watchLoaded(stock);
    }};
    const Subscription screen = shop.listen([] {}, both);
    clock.advance(1min);
    EXPECT_TRUE(shop.read(both).hasData());
    EXPECT_EQ(timesAsked, 1);
}

TEST(Providers, WhatHasFailedIsTriedAgainWhenItIsWantedAgain) {
    ManualClock clock;
    const Providers shop;
    // told is written through a pointer, so the load must end before this returns; one second
    // covers the wait of 100 ms.
    const auto outcome = [&] {
        QString told;
        start([](Providers shop, QString* told) -> Task<void> {
            try {
                *told = QString::number(co_await shop.load(stock));
            } catch (const std::exception& failure) {
                *told = failure.what();
            }
        }(shop, &told));
        clock.advance(1s);
        return told;
    };
    isDown = true;
    EXPECT_EQ(outcome(), "nobody answers");
    isDown = false;
    EXPECT_EQ(outcome(), "7");
}
