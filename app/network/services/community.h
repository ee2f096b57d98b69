#pragma once

#include "engine/json.h"
#include "engine/providers.h"

// Reporting and blocking other professionals. Both fail with ApiException.

extern const std::vector<std::pair<QString, QString>> accountReportReasons;  // as the service knows them, and the user
Task<void> reportAccount(Providers providers, qint64 user, QString reason);
Task<void> sendReport(Providers providers, Json report);  // of a listing, say
Task<void> blockUser(Providers providers, qint64 user);
