/*
 * Shows the day chart in one column under varied loads: a whole year, gains below zero, a single
 * day with large amounts, and bars for many and for few days. The amounts are computed, so each
 * picture comes out the same.
 */
#include "app/kit/charts.h"

#include "app/kit/theme.h"
#include "engine/views/layout.h"
#include "tests/support/look_sample.h"

namespace {

struct SampleChart {
    int days;
    qint64 most, gainAtLeast;
    ChartLook look = ChartLook::Curves;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        DayChart chart{.name = "Ventes",
                       .look = look,
                       .lines = {{"Chiffre d’affaires", theme.accent}, {"Bénéfice", theme.accents.sky}}};
        for (int day = 0; day < days; ++day) {
            // Scattered but repeatable, from zero to just below most. For day 0 and a most of
            // 900,000: 3 * 7,919 = 23,757, the remainder 757, so 681,300.
            const qint64 sold = (day + 3) * 7'919 % 1'000 * most / 1'000;
            chart.days.push_back(QDate{2026, 1, 1}.addDays(day));
            chart.lines[0].amounts.push_back(sold);
            // With a most of 60,000 and -30,000 here, day 0 gives 45,420 / 4 - 30,000 = -18,645.
            // That line stays below zero throughout.
            chart.lines[1].amounts.push_back(sold / 4 + gainAtLeast);
        }
        return chart;
    }
};

const Sample charts{
    "charts", [] {
        return View{Column{.gap = 24,
                           .children = {SampleChart{365, 900'000, 0}, SampleChart{120, 60'000, -30'000},
                                        SampleChart{1, 45'000'000, 0}, SampleChart{92, 900'000, 0, ChartLook::Bars},
                                        SampleChart{5, 90'000, -9'000, ChartLook::Bars}}}};
    }};

}  // namespace
