/*
 * Loses the answers to writes on purpose and checks that recordOnce finds out what became of them
 * instead of recording them twice. The tests set the fixture's switches and mostly call save,
 * which runs recordOnce against the in-memory records while a manual clock moves on. They then
 * compare three things: the outcome text, how many records were added, and what the user was
 * asked. A doubt is tied to the moment its form was begun, so passing the same begun again means a
 * retry, while a fresh now() means another form. The last tests go past save, to the file of
 * unanswered writes and to paged lists.
 */
#include "app/core/write_once.h"

#include <gmock/gmock.h>

#include "app/core/session_store.h"
#include "app/core/unanswered_writes.h"
#include "tests/support/surroundings.h"

#include "tests/result_of.h"

using namespace testing;

namespace {

struct Entry {
    qint64 id = 0;
    QString client;
    int amount = 0;
};

// A service that records entries, and a line that may lose its answers.
struct LostWritesTest : Test {
    // The entry there from the start equals what many tests save, so a look that merely searched
    // for an equal entry would take this one for the lost write.
    std::vector<Entry> records{{1, "Awa", 500}};
    std::optional<Millis> arrival = 0ms;  // of what is sent; none when it gets lost on its way
    Likeness equal = Likeness::Unmistakable;
    QString note;  // no record tells it
    // These set what the next send does to its answer and to the line. canLook is overwritten by
    // send, so a test that ends an outage has to set it back to true itself.
    bool losesAnswer = false, cutsLine = false, canLook = true;
    QStringList asked;
    // The index of the arrived record the user recognises as the lost one. An index past the last,
    // such as 1 when one was shown, means that none of them is it; no value leaves the question
    // open.
    std::optional<int> decision;

    ManualClock clock;
    QTemporaryDir folder;
    Providers providers;
    std::vector<Timer> arrivals;

    LostWritesTest() {
        keepFilesIn(folder);
        startProgram();
    }
    ~LostWritesTest() override { providers.close(); }

    // Stands for a restart: what was held in memory goes with the old providers, and only what
    // lies in the folder lives on. The question has to be hooked up again because the new
    // providers know nothing of it.
    void startProgram() {
        providers.close();
        providers = Providers{};
        providers.set(lostWriteQuestionProvider,
                      [this](std::vector<ArrivedRecord> arrived) { return decide(arrived); });
    }

    Task<std::optional<int>> decide(std::vector<ArrivedRecord> arrived) {
        // Only the latest question is kept, so a test that expects none after an earlier one has
        // to clear the list first.
        asked.clear();
        for (const auto& [text, isAsTyped] : arrived) asked += text + (isAsTyped ? "" : ", typed before");
        co_return decision;
    }
    Task<Entry> send(Entry entry) {
        entry.id = records.back().id + 1;
        // The three fates of a write: 0ms is recorded at once, 7s is recorded by a timer as the
        // clock advances, and no value is never recorded. Whether the answer gets back is decided
        // separately below, so a write can arrive and still be in doubt.
        if (arrival == 0ms) records.push_back(entry);
        if (arrival && *arrival > 0ms) arrivals.push_back(after(*arrival, [this, entry] { records.push_back(entry); }));
        // With the line cut, the look that follows the lost answer fails as well, which leaves the
        // doubt open. Without it, recordOnce can look for the entry straight away.
        canLook = !cutsLine;
        if (losesAnswer) throw ApiException::inDoubt("cut");
        co_return entry;
    }
    Task<std::vector<Entry>> latest() {
        if (canLook) co_return records;
        // Marked as a connection failure, so that it reads as having no line rather than as a
        // refusal by the service.
        ApiException failure{"no connection"};
        failure.isConnectivity = true;
        throw failure;
    }

    // Without a way to the latest entries.
    RecordWrite<Entry> anyWrite() {
        return {.path = "/entries",
                .likeness = [](const Entry&) { return Likeness::Unmistakable; },
                .text = [](const Entry&) { return QString{}; },
                .send =
                    [this] {
                        return send({0, "Awa", 500});
                    }};
    }

    // The outcome of a save: "recorded", or why it failed.
    QString save(const QString& client, int amount, DateTime begun) {
        const RecordWrite<Entry> write{
            .path = "/entries",
            .body = {{"note", note}},
            .likeness =
                [=, this](const Entry& found) {
                    // Another client rules an entry out, while the same client with another amount
                    // is only similar. For "Awa" and 700, the entry "Awa 500" is Similar; for 500
                    // it gets whatever the test put into equal.
                    if (found.client != client) return Likeness::None;
                    return found.amount == amount ? equal : Likeness::Similar;
                },
            .text = [](const Entry& found) { return QString{"%1 %2"}.arg(found.client).arg(found.amount); },
            .begun = begun,
            .send =
                [=, this] {
                    return send({0, client, amount});
                },
            .latest = [this] { return latest(); }};
        QString outcome;
        // A coroutine lambda without captures: its parameters are copied into the coroutine frame,
        // whereas captures would die with the temporary lambda at the first suspension.
        start([](Providers providers, RecordWrite<Entry> write, QString* outcome) -> Task<void> {
            try {
                co_await recordOnce<Entry>(providers, write);
                *outcome = "recorded";
            } catch (const ApiException& failure) {
                *outcome = failure.message;
            }
        }(providers, write, &outcome));
        // Nothing waits in real time, so the waits within recordOnce end only because the clock is
        // moved here. The 20 s also leave room for an entry that arrives after 7 s.
        clock.advance(20s);
        return outcome;
    }
    // Leaves out the entry that was there from the start.
    size_t added() const { return records.size() - 1; }
};

}  // namespace

TEST_F(LostWritesTest, WhatWasLostIsLookedForAndNeverRecordedTwice) {
    const struct {
        const char* what;
        std::optional<Millis> arrival;
        const char* first;
    } cases[]{
        {"only the answer was lost", 0ms, "recorded"},
        {"it arrives late", 7s, "recorded"},
        {"it never arrives", {}, "La connexion a coupé : rien n’a été enregistré. Réessayez."},
    };
    for (const auto& [what, howLate, first] : cases) {
        SCOPED_TRACE(what);
        // Shared by both attempts of a round, which makes the second a retry of the same form.
        // Entries of earlier rounds stay in the list and are equal too, so only what came after
        // this attempt may count.
        const DateTime begun = now();
        const size_t before = records.size();
        arrival = howLate;
        losesAnswer = true;
        EXPECT_EQ(save("Awa", 500, begun), first);
        losesAnswer = false;
        arrival = 0ms;
        // Only the write that never arrived is tried again; the two others were already found by
        // the first attempt.
        if (!howLate) EXPECT_EQ(save("Awa", 500, begun), "recorded");
        EXPECT_EQ(records.size(), before + 1);
        EXPECT_TRUE(asked.isEmpty()) << "an entry like it was there before, and is no answer";
    }
}

TEST_F(LostWritesTest, WithoutAConnectionItIsLookedForBeforeTheNextAttempt) {
    const std::pair<const char*, Millis> clocks[]{{"right", 0h}, {"ahead until the service told the time", 3h}};
    for (const auto& [clock, ahead] : clocks) {
        SCOPED_TRACE(clock);
        // In the second round the form claims to be begun three hours from now, as on a device
        // whose clock ran ahead. The lost entry must be found all the same.
        const DateTime begun = now().addMilliseconds(ahead.count());
        const size_t before = added();
        losesAnswer = cutsLine = true;
        const QString first = save("Awa", 500, begun);
        EXPECT_TRUE(first.contains("on ne sait pas encore")) << qPrintable(first);
        // The first write did arrive. If this attempt sent it again instead of looking first, the
        // count at the end would be two higher than before, not one.
        EXPECT_EQ(save("Awa", 500, begun), first) << "it may be there: nobody may keep it to send it later";
        losesAnswer = cutsLine = false;
        canLook = true;
        EXPECT_EQ(save("Awa", 500, begun), "recorded");
        EXPECT_EQ(added(), before + 1);
        EXPECT_TRUE(asked.isEmpty());
    }
}

TEST_F(LostWritesTest, WhatAnotherFormRecordsMeanwhileLeavesTheDoubtToItsOwn) {
    const DateTime first = now();
    losesAnswer = cutsLine = true;
    EXPECT_TRUE(save("Modou", 700, first).contains("on ne sait pas encore"));
    losesAnswer = cutsLine = false;
    canLook = true;
    // A different client with a begun of its own: it is recorded normally and must not use up the
    // doubt about Modou, whose retry then finds its entry. That makes two added, not three.
    EXPECT_EQ(save("Fatou", 300, now()), "recorded");
    EXPECT_EQ(save("Modou", 700, first), "recorded");
    EXPECT_EQ(added(), 2);
}

TEST_F(LostWritesTest, WhatIsTypedAgainIsAskedAboutHoweverManyWereRecordedSince) {
    for (const char* lost : {"Modou", "Khady"}) {
        losesAnswer = cutsLine = true;
        // Both writes arrive and only their answers are lost, so two doubts are open at once under
        // the same path.
        save(lost, 700, now());
        losesAnswer = cutsLine = false;
        canLook = true;
    }
    for (const char* other : {"Fatou", "Awa"}) EXPECT_EQ(save(other, 300, now()), "recorded");
    EXPECT_TRUE(asked.isEmpty());
    // The user says that the entry shown is the one typed again, so nothing is sent: two lost and
    // two others make four.
    decision = 0;
    for (const char* lost : {"Modou", "Khady"}) {
        EXPECT_EQ(save(lost, 700, now()), "recorded");
        EXPECT_EQ(asked, QStringList{QString{lost} + " 700"});
    }
    EXPECT_EQ(added(), 4);
    asked.clear();
    // The doubt was settled by the answer above, so an equal entry is now simply new and is sent
    // without a question.
    EXPECT_EQ(save("Modou", 700, now()), "recorded") << "now it is another one";
    EXPECT_TRUE(asked.isEmpty());
    EXPECT_EQ(added(), 5);
}

TEST_F(LostWritesTest, WhoeverLeavesBeforeTheEndHearsOfItLater) {
    losesAnswer = cutsLine = true;
    save("Modou", 700, now());  // the user has heard of this one
    canLook = true;
    // Pairs with changeOwner within send below: the owner changes while the write is under way, so
    // nobody is left to hear how it ended.
    providers.claim();
    RecordWrite<Entry> write = anyWrite();
    write.likeness = [](const Entry&) { return Likeness::None; };
    write.latest = [this] { return latest(); };
    write.send = [this] {
        providers.changeOwner();
        losesAnswer = cutsLine = true;
        return send({0, "Awa", 500});
    };
    EXPECT_THROW(resultOf(recordOnce<Entry>(providers, write)), ApiException);
    startProgram();
    // Two writes are in doubt but only one is listed, since the failure of the first was already
    // shown to the user.
    EXPECT_EQ(takeInterruptedWrites(providers), QStringList{"/entries"});
}

TEST_F(LostWritesTest, TheUserDecidesWhatALookCantTell) {
    const auto loseOne = [this] {
        losesAnswer = cutsLine = true;
        const DateTime begun = now();
        save("Awa", 500, begun);
        losesAnswer = cutsLine = false;
        canLook = true;
        return begun;
    };
    DateTime begun = loseOne();
    // The form is the same but its amount has changed, so the 500 that arrived is offered as typed
    // before. With no decision the attempt fails, and nothing is sent.
    EXPECT_TRUE(save("Awa", 700, begun).startsWith("Rien d’autre")) << "corrected since, and the question left open";
    EXPECT_EQ(asked, QStringList{"Awa 500, typed before"});
    // One entry is shown, so index 1 picks none of it and the 700 is sent too.
    decision = 1;
    EXPECT_EQ(save("Awa", 700, begun), "recorded");
    EXPECT_EQ(added(), 2) << "the correction as well, and the first as it was";

    decision.reset();
    begun = loseOne();
    // The amount is equal and only the note differs. Since the text of a record doesn't show the
    // note, the user has to be asked, although the likeness is unmistakable.
    note = "Wave";
    EXPECT_TRUE(save("Awa", 500, begun).startsWith("Rien d’autre"));
    EXPECT_EQ(asked, QStringList{"Awa 500, typed before"});

    decision = 0;
    EXPECT_EQ(save("Awa", 500, now()), "recorded") << "typed again in another form";
    EXPECT_EQ(added(), 3);

    begun = loseOne();
    // Now two new entries fit one lost write. Even an unmistakable likeness can't tell which is
    // whose, so both are shown; choosing the first adds nothing.
    records.push_back({9, "Awa", 500});  // from another device
    asked.clear();
    EXPECT_EQ(save("Awa", 500, begun), "recorded");
    EXPECT_EQ(asked.size(), 2);
    EXPECT_EQ(added(), 5);
}

TEST_F(LostWritesTest, AProgramThatWasEndedMeanwhileAsksWhetherItIsThere) {
    save("Awa", 300, now());
    losesAnswer = cutsLine = true;
    save("Awa", 500, now());
    losesAnswer = cutsLine = false;
    canLook = true;
    startProgram();
    EXPECT_TRUE(takeInterruptedWrites(providers).isEmpty()) << "the user knows of it";
    EXPECT_EQ(save("Modou", 500, now()), "recorded") << "nothing like it has arrived";
    startProgram();
    EXPECT_EQ(save("Modou", 500, now()), "recorded");
    EXPECT_TRUE(asked.isEmpty()) << "an answer had come";

    losesAnswer = cutsLine = true;
    save("Awa", 500, now());
    // Two more runs come and go without a successful look. The doubt has to outlast them in the
    // file, and neither run may send the entry again.
    for (int i = 0; i < 2; ++i) {
        startProgram();
        save("Awa", 500, now());  // there is no line yet
    }
    losesAnswer = cutsLine = false;
    canLook = true;
    startProgram();
    const size_t before = added();
    decision = 0;
    EXPECT_EQ(save("Awa", 500, now()), "recorded");
    // Equal entries from before the lost write aren't offered, so there is one candidate although
    // the list holds several.
    EXPECT_EQ(asked, QStringList{"Awa 500"});
    EXPECT_EQ(added(), before);
    EXPECT_EQ(save("Awa", 500, now()), "recorded") << "now it is another one";
    EXPECT_EQ(added(), before + 1);
}

TEST_F(LostWritesTest, WhatAnotherWindowSendsIsInterruptedOnlyOnceThatOneIsEnded) {
    const QString path = folder.filePath("writes.json");
    // Optional, so that the other window can be ended in the middle of the test. Both objects
    // share one file, and the start of the key, "1/1 ", selects whose writes are meant and is cut
    // off the answer.
    std::optional<UnansweredWrites> other{path};
    other->note("1/1 /ventes", {7, now()});
    const UnansweredWrites own{path};
    own.note("1/1 /clients", {3, now()});
    EXPECT_EQ(own.takeUntold("1/1 "), QStringList{});
    other.reset();
    // The window's own "/clients" is missing because its run still goes on.
    EXPECT_EQ(own.takeUntold("1/1 "), QStringList{"/ventes"});
    // Telling the user doesn't settle the doubt: the write can still be taken up as one of an
    // earlier run.
    EXPECT_TRUE(own.takeOfEarlierRun("1/1 /ventes"));
}

TEST_F(LostWritesTest, WhatWasReadBeforehandIsNotReadAgain) {
    // prepared while the user confirms
    int looks = 0;
    RecordWrite<Entry> write = anyWrite();
    write.latest = [this, &looks] { return ++looks, latest(); };
    // Reads the latest entries ahead of time. recordOnce has to use that reading, so the count of
    // looks stays at one.
    start(prepareRecord<Entry>(providers, write));
    start([](Providers providers, RecordWrite<Entry> write) -> Task<void> {
        co_await recordOnce<Entry>(providers, write);
    }(providers, write));
    EXPECT_EQ(added(), 1);
    EXPECT_EQ(looks, 1);
}

TEST_F(LostWritesTest, WhatMayBeAnotherDevicesIsAskedAbout) {
    equal = Likeness::Equal;
    losesAnswer = true;
    arrival.reset();
    // The write itself never arrives, but an equal entry from elsewhere does, one second later. As
    // it is merely Equal and not Unmistakable, it may not pass for the lost one without asking.
    const Timer colleague = after(1s, [this] { records.push_back({9, "Awa", 500}); });
    EXPECT_TRUE(save("Awa", 500, now()).startsWith("Rien d’autre")) << "it isn't told as recorded";
    EXPECT_EQ(asked, QStringList{"Awa 500"});
    EXPECT_EQ(added(), 1);
}

TEST_F(LostWritesTest, ANewRecordIsFoundHoweverTheListIsSortedAndHoweverMuchComesAfterIt) {
    const struct {
        std::vector<qint64> before, after;  // two a page; above ten they are others'
    } cases[]{{{2, 5, 1, 7}, {2, 5, 1, 7, 8}},
              {{7, 5, 2, 1}, {31, 30, 29, 28, 27, 26, 25, 24, 23, 22, 21, 20, 19, 18, 17, 16, 8, 7, 5, 2, 1}}};
    for (const auto& [before, after] : cases) {
        std::vector<qint64> ids = before;
        const auto list = [&ids](qint64 number) -> Task<AnyPage> {
            // With five ids, page 3 is the last, as 3 * 2 >= 5, and holds one record. In the
            // second case, 8 is at index 16 and so on page 9 of 11, far beyond the two pages there
            // were before.
            AnyPage page{.total = qint64(ids.size()), .isLast = number * 2 >= qint64(ids.size())};
            for (size_t i = size_t(number - 1) * 2; i < std::min(size_t(number) * 2, ids.size()); ++i)
                page.records.push_back({ids[i], ids[i]});
            co_return page;
        };
        const auto lose = [&ids, &after = after]() -> Task<AnyRecord> {
            ids = after;
            throw ApiException::inDoubt("cut");
            // Never reached, but it makes the lambda a coroutine, so that the exception comes out
            // of the awaited task and not out of the call.
            co_return AnyRecord{};
        };
        const AnyWrite write{
            .key = "/sorted",
            .send = lose,
            .list = list,
            .likeness = [](const AnyRecord& found) { return found.id < 10 ? Likeness::Unmistakable : Likeness::None; },
            .text = [](const AnyRecord&) { return QString{}; },
            .begun = now()};
        Task<AnyRecord> found = recordAnyOnce(providers, write);
        clock.advance(20s);
        // All ids below ten are alike here, so 8 can be told from 1, 2, 5 and 7 only by not having
        // been in the list before.
        EXPECT_EQ(resultOf(std::move(found)).id, 8);
    }
}
