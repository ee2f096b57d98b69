#pragma once

#include "app/core/api_client.h"
#include "app/records/listings.h"

// What the network's other shops offer.

extern const Loader<std::vector<StockHolderRow>, QString> stockHoldersProvider;  // who has a model, by its label
extern const Loader<std::vector<MarqueCatalogue>> brandsProvider;
