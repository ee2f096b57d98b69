#pragma once

#include "app/kit/actions.h"
#include "app/records/listings.h"

// What its owner can do with a listing: show it to others, correct it, take it off the network or put it back. The page
// that offers them is left once the listing is deleted.
std::vector<Action> ownListingOptions(const Context& page, const PublicationModel& listing);
