/*
 * Checks that local time equals UTC whatever TZ says, also for a parsed time without a zone; the
 * guard puts TZ back to UTC.
 */
#include "engine/date_time.h"

#include <gtest/gtest.h>
#include <time.h>
#include <QScopeGuard>

TEST(DateTimes, HaveTheDaysOfSenegalHoweverTheComputerIsSet) {
    const auto setTo = [](const char* zone) { qputenv("TZ", zone), tzset(); };
    const auto end = qScopeGuard([&] { setTo("UTC"); });
    setTo("Europe/Paris");
    // In Paris this is already 01:30 on 4 July, so using the computer's zone would change the
    // date.
    const DateTime evening = DateTime::utc(2026, 7, 3, 23, 30);
    EXPECT_EQ(evening.toLocal().date(), QDate(2026, 7, 3));
    EXPECT_EQ(evening.toLocal().iso(), "2026-07-03T23:30:00.000");
    EXPECT_EQ(*DateTime::parse(u"2026-07-03 23:30"), evening.toLocal());
}
