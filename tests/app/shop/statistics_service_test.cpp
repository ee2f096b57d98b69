/*
 * Checks the date ranges behind the statistics periods and the comparison of single days, without
 * any service. Both tests use fixed dates.
 */
#include "app/shop/services/statistics.h"

#include <gtest/gtest.h>

namespace {

TEST(Statistics, PeriodsAreWholeDaysAcrossMonthsAndYears) {
    // Both ends count: seven days up to 1 March 2026 start on 23 February. Three months are the
    // current one and the two before it, from the 1st.
    const struct {
        QDate today;
        Periode period;
        QDate from, to;
    } cases[]{
        {{2026, 3, 1}, Periode::septJours, {2026, 2, 23}, {2026, 3, 1}},
        {{2026, 1, 15}, Periode::moisDernier, {2025, 12, 1}, {2025, 12, 31}},
        {{2026, 3, 31}, Periode::troisMois, {2026, 1, 1}, {2026, 3, 31}},
        {{2026, 2, 10}, Periode::troisMois, {2025, 12, 1}, {2026, 2, 10}},
    };
    for (const auto& [today, period, from, to] : cases) {
        const ManualClock clock{DateTime::local(today.year(), today.month(), today.day(), 9, 30)};
        EXPECT_EQ(rangeOf(period), (StatsDateRange{from, to})) << today.toString().toStdString();
    }
}

TEST(Statistics, DaysWithoutSalesCompareAsZero) {
    const std::vector<DailyStatsPoint> points{{.jour = DateTime::local(2026, 3, 1, 18), .chiffreAffaires = 10'000}};
    const DaySalesComparison days = compareDays(points, {2026, 3, 2});
    EXPECT_EQ(days.yesterday.chiffreAffaires, 10'000);
    EXPECT_EQ(days.today.chiffreAffaires, 0);
    // A day without a point still carries its date.
    EXPECT_EQ(days.weekAgo.jour, DateTime::local(2026, 2, 23));
}

}  // namespace
