#pragma once

#include "app/records/parties.h"
#include "engine/views/view.h"

// Shows a debt with its payments, and does what the user chooses there.
Task<void> openDebtActions(Context from, DetteModel debt);
