#pragma once

#include "engine/tasks.h"

class Context;

// Notes what is bought from a supplier. The goods come into stock once the purchase is validated.
Task<void> openNewPurchase(Context from);
