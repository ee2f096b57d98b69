/*
 * Checks how a chart of days picks its scale and how one day is read from it. A scale is tested as
 * a plain calculation; the chart is put on a screen, once as curves and once as bars, and asked by
 * pointer, by keys and through the accessibility tree, where a screen reader would find the same
 * figures.
 */
#include "app/kit/charts.h"

#include <QAccessible>

#include "tests/app/kit/kit_app.h"

namespace {

// The last announcement of the screen reader.
QString news(TestApp& app) {
    QAccessibleInterface* stage = QAccessible::queryAccessibleInterface(&app.stage());
    const QAccessibleInterface* last = stage->child(stage->childCount() - 1);
    return last->role() == QAccessible::Notification ? last->text(QAccessible::Name).simplified() : "";
}

// Three days across the end of a month, with a loss on the middle one and nothing on the last, so
// each day reads differently.
DayChart chart(ChartLook look) {
    return {.name = "Ventes",
            .look = look,
            .days = {{2026, 2, 27}, {2026, 2, 28}, {2026, 3, 1}},
            .lines = {{"Chiffre", Qt::red, {100'000, 250'000, 0}}, {"Bénéfice", Qt::blue, {5'000, -12'000, 0}}}};
}

}  // namespace

// A scale is its lowest line, its highest line and the step. From 0 to 230,000 it takes four steps
// of 100,000; from -20,000 to 100,000 six steps of 50,000, starting at -50,000, so that zero falls
// on a line. No amounts at all still give four steps of 1. The widest range ends beyond what a
// qint64 holds, so the scale must be reckoned in floating point.
TEST(Charts, AmountsStandBetweenRoundOnes) {
    const struct {
        qint64 least, most;
        AmountScale scale;
    } cases[]{
        {0, 0, {0, 4, 1}},
        {0, 230'000, {0, 400'000, 100'000}},
        {-20'000, 100'000, {-50'000, 250'000, 50'000}},
        {-100'000, 20'000, {-100'000, 200'000, 50'000}},
        {INT64_MIN, INT64_MAX, {-1e19, 2e19, 5e18}},
    };
    for (const auto& [least, most, scale] : cases) EXPECT_EQ(roundScale(least, most), scale) << least << " " << most;
}

TEST(Charts, ADayIsReadByPointerAndByKeyboardAndIsSaid) {
    for (const ChartLook look : {ChartLook::Curves, ChartLook::Bars}) {
        TestApp app{inWindow(Column{.children = {chart(look), Text{"Autre chose"}}})};
        const QString lossOfTheMiddle = look == ChartLook::Bars ? "… · Bénéfice -12 000 F" : "-12 000 F";
        // The pointer lands in the middle of the chart, which is the second of the three days.
        app.hover("Ventes");
        EXPECT_TRUE(app.shows(lossOfTheMiddle));
        app.hover("Autre chose");
        EXPECT_TRUE(app.hides(lossOfTheMiddle));

        app.tabTo("Ventes");
        EXPECT_EQ(news(app), "1er mars 2026, Chiffre 0 F, Bénéfice 0 F") << "the latest day first";
        // Right has nowhere to go from the latest day and must stay, so Left then reaches 28
        // February. If Right went round to the first day, Left would come back to 1 March.
        app.press("Right, Left");
        EXPECT_EQ(news(app), "28 février 2026, Chiffre 250 000 F, Bénéfice -12 000 F");
        EXPECT_TRUE(app.shows(lossOfTheMiddle));
        app.press("Home");
        EXPECT_EQ(news(app), "27 février 2026, Chiffre 100 000 F, Bénéfice 5 000 F");
    }
}
