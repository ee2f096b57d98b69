#pragma once

#include "app/core/paged_list.h"
#include "app/records/account.h"
#include "app/records/enumerations.h"

// The shop's journal of who did what, in the order the service gives.

struct ActivityFilters {
    std::optional<qint64> member;
    std::optional<FamilleActivite> family;
    bool operator==(const ActivityFilters&) const = default;
};
extern const Provider<ActivityFilters> activityFiltersProvider;
extern const PagedList<PageModel<ActiviteModel>, ActivityFilters> activityLogProvider;

QString labelOf(FamilleActivite family);
std::optional<FamilleActivite> familyOfAction(const QString& action);  // "vente.creation" is one of the sales

// Entries that follow each other on the same day.
struct ActivityDay {
    QString label;
    std::vector<ActiviteModel> entries;
};
std::vector<ActivityDay> activityDays(const std::vector<ActiviteModel>& entries);

// --- what an entry's details tell
QString activitySummary(const Json& details);  // "Kalyo K15 × 2"; empty when they tell nothing
std::optional<double> activityAmount(const Json& details);
