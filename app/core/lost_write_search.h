#pragma once

#include "engine/providers.h"

// Where a record whose answer was lost is being looked for, ending as "/ventes" does; empty when there is none. It takes a while,
// and whoever waits for it is told.
extern const Provider<QString> soughtRecordProvider;
