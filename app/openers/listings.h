#pragma once

#include "engine/tasks.h"

class Context;

// What a shop offers the others, or looks for: one listing with all it tells.
Task<void> openListing(Context from, qint64 id);
