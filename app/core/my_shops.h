#pragma once

#include "app/records/account.h"
#include "engine/providers.h"

// The shops that the user owns.
extern const Loader<std::vector<BoutiqueModel>> myShopsProvider;
extern const Loader<std::optional<BoutiqueModel>> myShopProvider;  // the one worked in, or else the first
extern const Provider<std::optional<qint64>> myShopIdProvider;     // stays while the shops are loaded again
