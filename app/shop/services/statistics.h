#pragma once

#include "app/records/sales.h"
#include "app/records/statistics.h"
#include "engine/providers.h"

// The shop's sales, earnings and worth, as the service works them out.

QString labelOf(Periode period);  // "7 derniers jours"
StatsDateRange rangeOf(Periode period);
Json queryFor(const StatsDateRange& days);  // {"du": "2026-03-01", "au": "2026-03-31"}

// The choices of the statistics screen; the dashboard follows the period.
extern const Provider<Periode> statsPeriodProvider;
extern const Provider<std::optional<StatsDateRange>> statsOwnDaysProvider;  // chosen instead of it

// Each period is loaded once for all screens that show it.
extern const Loader<TableauDeBord, StatsDateRange> shopFiguresProvider;
extern const Loader<std::vector<DailyStatsPoint>, StatsDateRange> salesByDayProvider;

extern const Loader<std::vector<TopModelRow>> topModelsProvider;  // the ten that brought in most
extern const Loader<std::vector<TopClientRow>> topClientsProvider;

// The earnings of each model since a day, or in all without one.
extern const Loader<ModelReport, QDate> modelReportProvider;

// Every sale of these days that stands, the oldest first. Fails with ApiException.
Task<std::vector<StatementSale>> fetchStatementSales(Providers providers, StatsDateRange days);

// The service keeps the figures of these days as they are now. Fails with ApiException.
Task<void> saveReport(Providers providers, StatsDateRange days);

// None for an employee whom the service doesn't tell them.
extern const Loader<std::optional<DaySalesComparison>, QDate> salesOfTheDayProvider;
DaySalesComparison compareDays(const std::vector<DailyStatsPoint>& points, const QDate& today);
