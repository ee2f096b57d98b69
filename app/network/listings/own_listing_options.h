#pragma once

#include "app/kit/actions.h"
#include "app/records/listings.h"

// What its owner can do with a listing: show it to others, correct it, take it off the network or put it back.
std::vector<Action> ownListingOptions(const Context& from, const PublicationModel& listing,
                                      const std::function<void()>& onDeleted);
