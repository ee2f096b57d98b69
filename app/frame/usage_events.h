#pragma once

#include "engine/providers.h"

// Which screens the user opens most: the dashboard puts them first.
extern const Loader<QStringList> usageHabitsProvider;  // never fails; paths such as "/stock"
