/*
 * Drives a store of notifications that keeps what is still to come in a JSON file and hands what
 * is due to a callback. Each test gives it a path in a temporary folder and judges it by what the
 * callback got and what the file holds. Nothing is shown before showFor names the user, so that
 * call comes ahead of the schedules that should show at once. A second object on the same path
 * plays the next run of the program, or another window of it.
 */
#include "host/plugins/scheduled_notifications.h"

#include <gmock/gmock.h>
#include <QDir>
#include <QTemporaryDir>

#include "engine/save_file.h"

using testing::ElementsAre;

namespace {

constexpr int user = 7;

}  // namespace

TEST(ScheduledNotifications, ShowOnTheirDayAlsoWhenTheProgramWasClosedMeanwhile) {
    const QTemporaryDir folder;
    // The folder "new" doesn't exist yet, so the store has to make it before it can write.
    const QString file = folder.filePath("new/notifications.json");
    std::vector<int> shown;
    const auto show = [&shown](const Json& notification) { shown.push_back(notification["id"]); };
    const QDateTime now = QDateTime::currentDateTimeUtc();
    // Days are counted from one fixed now, so the same id and days give an equal object later on.
    // The comparison with the file's content rests on that.
    const auto notification = [&now](int id, int days) {
        return Json{{"id", id}, {"time", now.addDays(days).toString(Qt::ISODateWithMs)}, {"user", user}};
    };
    {
        ScheduledNotifications notifications{file, show};
        notifications.showFor(user);
        notifications.schedule(notification(1, 0));
        notifications.schedule(notification(2, 1));
        notifications.schedule(notification(3, 1));
        // Its time was a whole day ago: it is neither shown nor kept, as both the list of shown
        // ids and the file prove below.
        notifications.schedule(notification(4, -1));
        notifications.cancel(3);
        Json ofSale = notification(6, 1);
        ofSale["about"] = "/ventes/7";
        notifications.schedule(ofSale);
        notifications.cancelAbout("/ventes/7");
        EXPECT_THAT(shown, ElementsAre(1));
    }
    QFile kept{file};
    ASSERT_TRUE(kept.open(QFile::ReadOnly));
    Json waiting = parseJson(kept.readAll());
    kept.close();
    EXPECT_EQ(waiting, Json::array({notification(2, 1)}));

    // Moving the time in the file to now stands for a day of waiting. The first store is gone by
    // then, so a new one has to pick this up from the file.
    waiting[0] = notification(2, 0);  // a day later
    saveFile(file, writeJson(waiting));
    ScheduledNotifications later{file, show};
    later.showFor(user);
    EXPECT_THAT(shown, ElementsAre(1, 2));

    // The path lies beneath a plain file, so no folder can be made for it. What is due must be
    // shown all the same.
    ScheduledNotifications unkept{file + "/nowhere", show};
    unkept.showFor(user);
    unkept.schedule(notification(5, 0));
    EXPECT_THAT(shown, ElementsAre(1, 2, 5));
}

TEST(ScheduledNotifications, ShowOnTheirDayThoughTheComputersClockIsWrong) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("notifications.json");
    int shown = 0;
    const auto show = [&shown](const Json&) { ++shown; };
    constexpr qint64 day = 86'400'000;
    const QString tomorrow = QDateTime::currentDateTimeUtc().addMSecs(day).toString(Qt::ISODateWithMs);
    {
        ScheduledNotifications notifications{file, show};
        // The correction is added to the computer's clock: by the corrected time it is yesterday,
        // so id 2, due now by the computer, is still a day off and id 1 two days.
        notifications.correctClock(-day);  // a day ahead
        notifications.showFor(user);
        notifications.schedule({{"id", 1}, {"time", tomorrow}});
        notifications.schedule({{"id", 2}, {"time", QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs)}});
    }
    // The new store isn't told of any correction before showFor. It must find the earlier one
    // itself, or id 2 would count as due here.
    ScheduledNotifications later{file, show};
    later.showFor(user);
    EXPECT_EQ(shown, 0) << "the clock is as wrong as it was";
    // The corrected time is now a day ahead of the computer: id 1 falls due, while id 2 is a day
    // late and is dropped like any that old. Hence one is shown, not two.
    later.correctClock(day);
    later.showFor(user);
    EXPECT_EQ(shown, 1) << "it is tomorrow already";
}

TEST(ScheduledNotifications, AreSharedByTheWindowsOfTheProgram) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("notifications.json");
    std::vector<int> shown;
    const auto show = [&shown](const Json& notification) { shown.push_back(notification["id"]); };
    const auto notification = [](int id, int seconds) {
        const QDateTime time = QDateTime::currentDateTimeUtc().addSecs(seconds);
        return Json{{"id", id}, {"time", time.toString(Qt::ISODateWithMs)}};
    };
    // Both objects are open on one file throughout. If either wrote back just what it knew itself,
    // it would wipe out the other's entries, so they take turns below, and one cancels what the
    // other scheduled.
    ScheduledNotifications one{file, show}, other{file, show};
    for (ScheduledNotifications* window : {&one, &other}) window->showFor(user);
    one.schedule(notification(1, 3600));
    other.schedule(notification(2, 3600));
    one.schedule(notification(3, 3600));
    other.cancel(1);
    one.schedule(notification(4, 0));
    other.schedule(notification(5, 0));
    // Each is shown once, by the window that scheduled it, though both windows follow the same
    // file.
    EXPECT_THAT(shown, ElementsAre(4, 5));
    QFile kept{file};
    ASSERT_TRUE(kept.open(QFile::ReadOnly));
    const Json waiting = parseJson(kept.readAll());
    ASSERT_EQ(waiting.size(), 2);
    EXPECT_EQ(waiting[0]["id"], 2);
    EXPECT_EQ(waiting[1]["id"], 3);
}

TEST(ScheduledNotifications, ShowThoughTheirFileCannotBeWritten) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("notifications.json");
    const QDateTime now = QDateTime::currentDateTimeUtc();
    saveFile(file,
             writeJson(Json::array({Json{{"id", 1}, {"time", now.toString(Qt::ISODateWithMs)}, {"user", user}}})));
    int shown = 0;
    ScheduledNotifications notifications{file, [&shown](const Json&) { ++shown; }};
    // A folder takes the file's place, so writing must fail. The store was made before that and
    // has read the notification already.
    QFile::remove(file);
    QDir{}.mkpath(file);
    notifications.showFor(user);
    EXPECT_EQ(shown, 1);
}

TEST(ScheduledNotifications, AreSeenByNobodyElse) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("notifications.json");
    const auto due = [](int id) {
        return Json{{"id", id},
                    {"time", QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs)},
                    {"user", user},
                    {"shop", 5}};
    };
    // Who signs in next, and the shops that user may see.
    struct Next {
        std::optional<qint64> user;
        Json shops;
    };
    int shown = 0;
    // Three ways to lose sight of a notification of user 7 in shop 5: nobody signs in, user 8
    // does, or user 7 comes back with shop 6 alone.
    for (const auto& [next, shops] : {Next{}, Next{8}, Next{user, Json::array({6})}}) {
        // Written anew in each round, so that each starts with one notification left from an
        // earlier run.
        saveFile(file, writeJson(Json::array({due(1)})));
        ScheduledNotifications notifications{file, [&shown](const Json&) { ++shown; }};
        notifications.schedule(due(2));  // nobody has signed in yet
        notifications.showFor(next, shops);
        // Asking again for the rightful user tells apart what was dropped from what was merely
        // held back.
        notifications.showFor(user);
        EXPECT_EQ(shown, 0) << "they went with their user, or with the shop that the user has lost";
    }
}
