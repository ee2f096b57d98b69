#pragma once

#include "engine/providers.h"

// The path where a record whose answer was lost is being looked for, as "/ventes"; empty otherwise. The search takes a
// while, and the user who waits for it is told.
extern const Provider<QString> soughtRecordProvider;
