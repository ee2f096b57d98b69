#pragma once

#include "engine/views/view.h"

// Notes what is bought from a supplier. The goods come into stock once the purchase is validated.
Task<void> openNewPurchase(Context from);
