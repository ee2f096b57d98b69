#pragma once

#include "app/records/listings.h"
#include "engine/tasks.h"

class Context;

// What a shop offers the others, or looks for: one listing with all it tells.
Task<void> openListing(Context from, qint64 id);

// What somebody who comes across it can do with it.
Task<void> openListingOptions(Context from, PublicationModel listing);

// A picture of it for the user's own networks.
Task<void> openListingPicture(Context from, PublicationModel listing);
