#pragma once

#include "app/kit/actions.h"
#include "app/records/listings.h"

// What somebody who comes across a listing can do with it: show it to others, review its seller, report it.
std::vector<Action> listingOptions(const Context& from, const PublicationModel& listing);
