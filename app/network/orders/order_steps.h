#pragma once

#include "app/kit/actions.h"
#include "app/kit/badges.h"
#include "app/kit/theme.h"
#include "app/network/services/order_status.h"

// The state of an order, and the steps that take it further. One step is taken at a time, whichever order it is of.

AppBadge statusBadge(const CommandeModel& order, const Theme& theme);

// `shown` follows how the work goes; `page` tells how it ended, even when the part with the buttons has gone by then.
std::vector<Action> stepActions(const Context& shown, const Context& page, const CommandeModel& order,
                                const std::vector<SuiteCommande>& steps);
