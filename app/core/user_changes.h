#pragma once

#include "engine/providers.h"

// The number of whoever is signed in; 0 for nobody. What the computer keeps for one user is never shown to another.
extern const Provider<qint64> currentUserProvider;

// Counts how often a user has left or another one has come. What a user began and didn't finish watches it, so that it
// is gone then. Somebody whose session has expired hasn't left yet.
extern const Provider<int> userChangesProvider;
