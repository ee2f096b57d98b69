/*
 * Times how long a chart of 365 days with two lines takes to be drawn anew in each round.
 */
#include <QApplication>

#include "app/kit/charts.h"
#include "tests/app/kit/kit_app.h"
#include "tests/bench/measure.h"

// A year of sales, day by day.

namespace {

DayChart yearOfSales(int round) {
    DayChart chart{.name = "Ventes", .lines = {{"Chiffre d’affaires", Qt::darkGreen}, {"Bénéfice", Qt::blue}}};
    for (int day = 0; day < 365; ++day) {
        // round shifts the figures, so no two rounds draw the same curve. Day 1 of round 0 gives
        // 7,919 % 1,000 * 1,500 = 1,378,500 for the first line and 255,700 for the second.
        const qint64 sold = (day + round) * 7'919 % 1'000 * 1'500;
        chart.days.push_back(QDate{2026, 1, 1}.addDays(day));
        chart.lines[0].amounts.push_back(sold);
        chart.lines[1].amounts.push_back(sold / 5 - 20'000);
    }
    return chart;
}

}  // namespace

void measureStatistics() {
    Stage stage;
    stage.resize(1000, 280);
    stage.show();
    QApplication::processEvents();
    report("a curve of 365 days is drawn",
           timeToShow(stage, [&stage](int round) { stage.show(inWindow(yearOfSales(round))); }), 4);
}
