#pragma once

#include "app/kit/actions.h"
#include "app/network/services/order_status.h"

// What the two sides of a delivered order think of each other.

Action reviewAction(const Context& page, const CommandeModel& order);  // to give one, or to change it
