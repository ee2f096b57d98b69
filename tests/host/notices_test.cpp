/*
 * Schedules, cancels and shows notices that are kept in a JSON file, with a callback that records
 * what is shown. A notice goes to the callback when its time has come and a user is set by
 * `showFor`; until then it waits in the file, where a later `Notices`, or another one open at the
 * same time, finds it. `correctClock` shifts the time by which notices are judged.
 */
#include "host/plugins/notices.h"

#include <gmock/gmock.h>
#include <QTemporaryDir>
#include <QTest>

#include "engine/save_file.h"

using testing::ElementsAre;

namespace {

constexpr int user = 7;

}  // namespace

TEST(Notices, ShowOnTheirDayAlsoWhenTheProgramWasClosedMeanwhile) {
    const QTemporaryDir folder;
    // The folder `new` does not exist yet, so the first save has to make it.
    const QString file = folder.filePath("new/notifications.json");
    std::vector<int> shown;
    const auto show = [&shown](const Json& notice) { shown.push_back(notice["id"]); };
    const QDateTime now = QDateTime::currentDateTimeUtc();
    // Times count from the one `now`, so the same call made later gives an equal notice to compare
    // the file with.
    const auto notice = [&now](int id, int days) {
        return Json{{"id", id}, {"time", now.addDays(days).toString(Qt::ISODateWithMs)}, {"user", user}};
    };
    {
        Notices notices{file, show};
        notices.showFor(user);
        notices.schedule(notice(1, 0));
        notices.schedule(notice(2, 1));
        notices.schedule(notice(3, 1));
        // A day late, this one is neither shown nor kept, while notice 1, due just now, is shown
        // at once.
        notices.schedule(notice(4, -1));
        notices.cancel(3);
        Json ofSale = notice(6, 1);
        ofSale["about"] = "/ventes/7";
        notices.schedule(ofSale);
        notices.cancelAbout("/ventes/7");
        EXPECT_THAT(shown, ElementsAre(1));
    }
    QFile kept{file};
    ASSERT_TRUE(kept.open(QFile::ReadOnly));
    Json waiting = parseJson(kept.readAll());
    kept.close();
    EXPECT_EQ(waiting, Json::array({notice(2, 1)}));

    waiting[0] = notice(2, 0);  // a day later
    saveFile(file, writeJson(waiting));
    Notices later{file, show};
    later.showFor(user);
    EXPECT_THAT(shown, ElementsAre(1, 2));

    // Nothing can be created beneath a plain file, so this notice cannot be kept, yet it is shown
    // because it is due.
    Notices unkept{file + "/nowhere", show};
    unkept.showFor(user);
    unkept.schedule(notice(5, 0));
    EXPECT_THAT(shown, ElementsAre(1, 2, 5));
}

TEST(Notices, ShowOnTheirDayThoughTheComputersClockIsWrong) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("notifications.json");
    int shown = 0;
    const auto show = [&shown](const Json&) { ++shown; };
    constexpr qint64 day = 86'400'000;
    const QString tomorrow = QDateTime::currentDateTimeUtc().addMSecs(day).toString(Qt::ISODateWithMs);
    {
        Notices notices{file, show};
        notices.correctClock(-day);  // a day ahead
        notices.showFor(user);
        notices.schedule({{"id", 1}, {"time", tomorrow}});
        // By the corrected time it is yesterday, so this notice is one day away and the other one
        // two.
        notices.schedule({{"id", 2}, {"time", QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs)}});
    }
    Notices later{file, show};
    // The correction outlives the first object: without it, notice 2 would be due here.
    later.showFor(user);
    EXPECT_EQ(shown, 0) << "the clock is as wrong as it was";
    // The corrected time is now a day ahead of the computer's. Notice 1 falls due, and notice 2, a
    // day old by then, is not shown.
    later.correctClock(day);
    later.showFor(user);
    EXPECT_EQ(shown, 1) << "it is tomorrow already";
}

TEST(Notices, AreSharedByTheWindowsOfTheProgram) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("notifications.json");
    std::vector<int> shown;
    const auto show = [&shown](const Json& notice) { shown.push_back(notice["id"]); };
    const auto notice = [](int id, int seconds) {
        const QDateTime time = QDateTime::currentDateTimeUtc().addSecs(seconds);
        return Json{{"id", id}, {"time", time.toString(Qt::ISODateWithMs)}};
    };
    // Both work on one file and must take in each other's changes before they write: with a list
    // of its own, `one` would lose notice 2 when it saves notice 3. Those that are due are shown
    // once, not once for each window.
    Notices one{file, show}, other{file, show};
    for (Notices* window : {&one, &other}) window->showFor(user);
    one.schedule(notice(1, 3600));
    other.schedule(notice(2, 3600));
    one.schedule(notice(3, 3600));
    other.cancel(1);
    one.schedule(notice(4, 0));
    other.schedule(notice(5, 0));
    EXPECT_THAT(shown, ElementsAre(4, 5));
    QFile kept{file};
    ASSERT_TRUE(kept.open(QFile::ReadOnly));
    const Json waiting = parseJson(kept.readAll());
    ASSERT_EQ(waiting.size(), 2);
    EXPECT_EQ(waiting[0]["id"], 2);
    EXPECT_EQ(waiting[1]["id"], 3);
}

TEST(Notices, ShowThoughTheirFileCannotBeWritten) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("notifications.json");
    const QDateTime now = QDateTime::currentDateTimeUtc();
    saveFile(file,
             writeJson(Json::array({Json{{"id", 1}, {"time", now.toString(Qt::ISODateWithMs)}, {"user", user}}})));
    int shown = 0;
    Notices notices{file, [&shown](const Json&) { ++shown; }};
    // With a folder in the file's place, reading fails as well as writing, so the notice shown
    // must be the one read when `notices` was made.
    QFile::remove(file);
    QDir{}.mkpath(file);
    notices.showFor(user);
    EXPECT_EQ(shown, 1);
}

TEST(Notices, AreSeenByNobodyElse) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("notifications.json");
    const auto due = [](int id) {
        return Json{{"id", id}, {"time", QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs)}, {"user", user}};
    };
    int shown = 0;
    // The first round signs nobody in, the second another user, 8.
    for (const auto& next : {std::optional<qint64>{}, std::optional<qint64>{8}}) {
        saveFile(file, writeJson(Json::array({due(1)})));
        Notices notices{file, [&shown](const Json&) { ++shown; }};
        notices.schedule(due(2));  // nobody has signed in yet
        // This discards the notices of user 7, both from the file and from `schedule`, instead of
        // holding them back. So the next call finds none, although they are due.
        notices.showFor(next);
        notices.showFor(user);
        EXPECT_EQ(shown, 0) << "they went with their user";
    }
}
