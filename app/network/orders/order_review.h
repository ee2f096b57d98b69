#pragma once

#include "app/kit/actions.h"
#include "app/records/orders.h"

// The reviews that both sides of a delivered order give each other: to write one, or to change it.
Action reviewAction(const Context& page, const CommandeModel& order);
