#pragma once

#include "engine/providers.h"

// Whom the shop buys from.

extern const Loader<QStringList> stockSupplierNamesProvider;  // as noted on what came into the current depot
