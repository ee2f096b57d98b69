#pragma once

#include <set>

#include "engine/providers.h"
#include "engine/task.h"

// Records that are being cancelled, by path: their rows say so and offer no action meanwhile.
extern const Provider<std::set<QString>> pendingCancellationsProvider;
Task<void> notingCancellation(Providers providers, QString path, Task<void> cancellation);
