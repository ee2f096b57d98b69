#pragma once

#include "engine/providers.h"

// Where a record whose answer was lost is being looked for: a text with its path, as "/ventes", or empty. It takes a
// while, and whoever waits for it is told.
extern const Provider<QString> soughtRecordProvider;
