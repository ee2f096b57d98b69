#pragma once

#include "engine/views/view.h"

// Money that came in or went out by itself: what belongs to a sale or a debt is settled there.
Task<void> openFreePaymentForm(Context from);
