/*
 * Reads dates as people type them and picks them in a calendar, with the clock held at 2 March
 * 2026 so that "today" doesn't move. The parser gets a range of days and uses it to fill in a
 * missing month or year. The field tests then go through the same dialog by tap, by typing and by
 * keys, and check the date that comes back.
 */
#include "app/kit/date_field.h"

#include "engine/clock.h"
#include "tests/app/kit/kit_app.h"

// The day comes first. Missing parts are chosen so that the date falls within the range: "25/12"
// becomes 2025, as Christmas 2026 is after the last day, and "28" becomes 28 February, as 28 March
// is too late. "1/2" is 2026 among past days but 2027 among future ones, which start on 2 March
// 2026. An impossible day such as 31 February gives an invalid date.
TEST(DateField, ReadsDatesAsTheyAreTyped) {
    ManualClock clock{DateTime::local(2026, 3, 2, 9, 30)};
    const DateQuestion past{.first = {2024, 3, 2}, .last = {2026, 3, 2}},
        future{.first = {2026, 3, 2}, .last = {2028, 3, 1}};
    const struct {
        QString typed;
        const DateQuestion& within;
        QDate expected;
    } cases[] = {{"01/02/2026", past, {2026, 2, 1}}, {"1.2.26", past, {2026, 2, 1}},  {"01022026", past, {2026, 2, 1}},
                 {"1/2", past, {2026, 2, 1}},        {"25/12", past, {2025, 12, 25}}, {"1/2", future, {2027, 2, 1}},
                 {"28", past, {2026, 2, 28}},        {"31/02/2026", past, {}},        {"mardi", past, {}}};
    for (const auto& each : cases)
        EXPECT_EQ(parseTypedDate(each.typed, each.within), each.expected) << qPrintable(each.typed);
}

TEST(DateField, IsPickedFromAMonthOrTyped) {
    ManualClock clock{DateTime::local(2026, 3, 2, 9, 30)};
    QDate date{2026, 3, 1};
    const auto field = [&] {
        return inWindow(PastDateField{"Date", {date, [&](const QDate& picked) { date = picked; }}});
    };
    TestApp app{field()};
    const auto open = [&](const QString& shown) {
        // The view holds the date it was made with, so it is made anew to show the one picked
        // last.
        app.show(field());
        app.tap("Date : " + shown);
        clock.advance(1s);
    };
    open("Hier");
    EXPECT_FALSE(app.isEnabled("3 mars 2026")) << "after today";
    EXPECT_FALSE(app.isEnabled("Mois suivant"));
    app.tap("Mois précédent");
    app.tap("27 février 2026");
    clock.advance(1s);
    EXPECT_EQ(date, (QDate{2026, 2, 27}));

    open("27 févr. 2026");
    // A real date, but outside the range: the dialog stays open and names both limits.
    app.type("12/04/2030");
    app.press("Return");
    EXPECT_TRUE(app.shows("Choisissez une date entre le 2 mars 2024 et le 2 mars 2026."));
    // Selects the refused text, so that the next one replaces it.
    app.press("Ctrl+A");
    // Today is the last day allowed, and it is still within the range.
    app.type("2/3");
    app.press("Return");
    clock.advance(1s);
    EXPECT_EQ(date, (QDate{2026, 3, 2}));

    open("Aujourd’hui");
    app.press("Up, PgUp, Return");
    clock.advance(1s);
    EXPECT_EQ(date, (QDate{2026, 2, 1}));
}

TEST(DateField, LetsADueDateGo) {
    ManualClock clock{DateTime::local(2026, 3, 2, 9, 30)};
    QDate date{2026, 2, 20};  // it has passed
    TestApp app{inWindow(DueDateField{{date, [&](const QDate& picked) { date = picked; }}})};
    app.tap("Échéance : 20 févr. 2026");
    // The old date lies in February, yet the calendar shows April, so later days are in reach at
    // once.
    EXPECT_TRUE(app.shows("avril 2026"));
    app.tap("Sans échéance");
    clock.advance(1s);
    // An invalid date is how the field says that there is no due date.
    EXPECT_FALSE(date.isValid());
}
