#pragma once

#include "engine/providers.h"

// When the oldest data came that the page shows although the service gives no newer one: it was kept on the screen, or
// comes from the offline cache.
extern const Provider<std::optional<DateTime>> oldDataProvider;
extern const Provider<std::optional<DateTime>> restingSinceProvider;  // while nobody is there, nothing is asked for
void loadOldDataAgain(const Providers& providers);                    // and all else that is watched
