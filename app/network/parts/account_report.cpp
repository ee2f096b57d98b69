#include "app/network/parts/account_report.h"

#include "app/kit/actions.h"
#include "app/kit/toast.h"
#include "app/network/services/community.h"

Task<void> openAccountReport(Context from, qint64 user, QString name) {
    std::vector<Action> reasons;
    for (const auto& [code, label] : accountReportReasons) reasons.push_back({.label = label});
    const auto chosen = co_await openActionSheet(from, "Signaler " + name, reasons);
    if (!chosen) co_return;
    const QString reason = accountReportReasons[*chosen].first;
    co_await tellOutcome(from, reportAccount(from, user, reason), "Signalement transmis. Merci.");
}
