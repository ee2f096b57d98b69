#pragma once

#include "app/records/listings.h"
#include "engine/tasks.h"

class Context;

// Corrects a listing of the user's own. Ends when the page is left.
Task<void> openListingEdit(Context from, PublicationModel listing);
