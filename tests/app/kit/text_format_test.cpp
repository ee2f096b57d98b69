/*
 * Pins down how amounts, counts, dates, elapsed times and initials are written in French. Most
 * checks are tables of an input and its exact text, picked at the points where the wording or the
 * rounding changes. Tests that depend on today set a ManualClock first, as the functions under
 * test take no current time.
 */
#include "app/kit/text_format.h"

#include <gmock/gmock.h>

#include "engine/clock.h"

namespace {

// Written with plain blanks here, to be read; the program's own are narrow.
QString narrow(QString text) { return text.replace(' ', QChar{0x202F}); }

}  // namespace

TEST(TextFormat, WritesAmounts) {
    struct Case {
        std::optional<double> amount;
        const char *full, *compact;
    };
    // The full form has at most three decimals and no trailing zeros, and -0.0001 loses its sign
    // with its digits. The compact form starts at 100 000 and picks its unit before it rounds, so
    // 999 600 gives 1000 k and not 1,00 M. 9 999 999 still gets two decimals and becomes 10,00,
    // while 12 600 000 gets none and becomes 13.
    const Case cases[] = {
        {{}, "—", "—"},
        {0, "0 F", "0 F"},
        {-0.0001, "0 F", "0 F"},
        {2.0, "2 F", "2 F"},
        {1234.5, "1 234,5 F", "1 234,5 F"},
        {0.12345, "0,123 F", "0,123 F"},
        {999.9996, "1 000 F", "1 000 F"},
        {99'999, "99 999 F", "99 999 F"},
        {-99'999, "-99 999 F", "-99 999 F"},
        {100'000, "100 000 F", "100 k F"},
        {150'500, "150 500 F", "151 k F"},
        {999'600, "999 600 F", "1000 k F"},
        {-250'000, "-250 000 F", "-250 k F"},
        {1'000'000, "1 000 000 F", "1,00 M F"},
        {9'999'999, "9 999 999 F", "10,00 M F"},
        {12'600'000, "12 600 000 F", "13 M F"},
        {1'234'567'890, "1 234 567 890 F", "1235 M F"},
        {1'999'999'999'998'000, "1 999 999 999 998 000 F", "2000000000 M F"},
    };
    for (const Case& each : cases) {
        EXPECT_EQ(formatMoney(each.amount), narrow(each.full));
        EXPECT_EQ(formatMoneyCompact(each.amount), narrow(each.compact));
    }
    EXPECT_EQ(formatCount(1'234'567), narrow("1 234 567"));
    EXPECT_EQ(formatCount({}), "—");
    // Plain, no-break and already narrow blanks all come out narrow.
    EXPECT_EQ(narrowNumberSpaces(u"a 1\u00A02\u202F3 F"_qs), u"a\u202F1\u202F2\u202F3\u202FF"_qs);
}

TEST(TextFormat, WritesDates) {
    // One minute past midnight. `yesterday` is only two minutes back and still counts as one day,
    // because dates are compared and not hours.
    ManualClock clock{DateTime::local(2025, 12, 5, 0, 1)};
    const DateTime yesterday = DateTime::local(2025, 12, 4, 23, 59);
    EXPECT_EQ(formatDateDayMonthYear(yesterday), "4 déc. 2025");
    EXPECT_EQ(formatDateDayMonthYear(QDate{2025, 7, 14}), "14 juil. 2025");
    EXPECT_EQ(formatLongDateFr(QDate{2025, 2, 1}), "1er février 2025");
    EXPECT_EQ(formatLongDateFr(std::nullopt), "—");
    EXPECT_EQ(formatClockTime(DateTime::local(2025, 1, 1, 9, 5)), "09:05");
    EXPECT_EQ(daysFromToday(yesterday), 1);
    // Days ahead are negative: from the 5th to the 7th gives -2.
    EXPECT_EQ(daysFromToday(DateTime::local(2025, 12, 7)), -2);
}

TEST(TextFormat, TellsHowLongAgo) {
    ManualClock clock;
    struct Case {
        qint64 secondsAgo;
        const char* text;
    };
    constexpr qint64 hour = 3600, day = 24 * hour;
    // Units begin exactly at their limit and round down: 3599 s are 59 min and 3600 s are 1 h. A
    // time still to come reads as just now, and from seven days on the date is written. That date
    // relies on the clock starting on 2 March 2026 when no time is given.
    const Case cases[] = {{-hour, "à l’instant"},      {59, "à l’instant"},         {60, "il y a 1 min"},
                          {hour - 1, "il y a 59 min"}, {hour, "il y a 1 h"},        {day - 1, "il y a 23 h"},
                          {day, "il y a 1 j"},         {7 * day - 1, "il y a 6 j"}, {7 * day, "23 févr. 2026"}};
    for (const Case& each : cases)
        EXPECT_EQ(formatRelativeTime(now().addMilliseconds(-each.secondsAgo * 1000)), each.text);
    EXPECT_EQ(formatRelativeTime({}), "—");
}

TEST(TextFormat, TakesInitials) {
    // Two words at most count. Marks are skipped, so "(samedi)" gives S and a lone dash gives
    // nothing, but an emoji is kept, and whole.
    const std::pair<const char*, const char*> cases[] = {
        {"  awa   diop fall", "AD"}, {"élodie", "É"},   {"", "?"}, {" - ", "?"},
        {"Binta (samedi)", "BS"},    {"📱 shop", "📱S"}};
    for (const auto& [name, initials] : cases) EXPECT_EQ(nameInitials(name), initials);
    EXPECT_EQ(firstLetter(" awa diop"), "A");
    EXPECT_EQ(firstLetter(" "), "?");
}
