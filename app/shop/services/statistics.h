#pragma once

#include "app/records/enumerations.h"
#include "app/records/statistics.h"
#include "engine/providers.h"

// What the shop sold, earned and is worth, as the service works it out.

QString labelOf(Periode period);  // "7 derniers jours"
StatsDateRange rangeOf(Periode period);
Json queryFor(const StatsDateRange& days);  // {"du": "2026-03-01", "au": "2026-03-31"}

// What the statistics screen shows in a narrow window; the dashboard follows it.
extern const Provider<Periode> statsPeriodProvider;

// One period is loaded once, whoever shows it.
extern const Loader<TableauDeBord, StatsDateRange> shopFiguresProvider;
extern const Loader<std::vector<DailyStatsPoint>, StatsDateRange> salesByDayProvider;

extern const Loader<std::vector<TopModelRow>> topModelsProvider;  // the ten that brought in most
extern const Loader<std::vector<TopClientRow>> topClientsProvider;

extern const Loader<DaySalesComparison> salesOfTheDayProvider;  // zeros for whom the service doesn't tell them
DaySalesComparison compareDays(const std::vector<DailyStatsPoint>& points, const QDate& today);
