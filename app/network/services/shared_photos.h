#pragma once

#include "app/records/listings.h"
#include "engine/providers.h"

// Photos that another program has handed over. They wait, also for somebody to sign in, until a listing takes them.
extern const Provider<std::vector<ListingPhoto>> sharedPhotosProvider;
