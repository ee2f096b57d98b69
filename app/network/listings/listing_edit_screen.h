#pragma once

#include "engine/tasks.h"

class Context;

// Corrects a listing of the user's own. Ends when the page is left.
Task<void> openListingEdit(Context from, qint64 listing);
