#pragma once

#include "app/kit/actions.h"
#include "app/records/listings.h"

// The actions on a listing: its owner looks after it; whoever else comes across it shows it to others, reviews its
// seller or reports it.
std::vector<Action> listingOptions(const Context& from, const PublicationModel& listing,
                                   const std::function<void()>& onDeleted = {});

// The owner's actions on a listing: show it to others, correct it, take it off the network or put it back.
std::vector<Action> ownListingOptions(const Context& from, const PublicationModel& listing,
                                      const std::function<void()>& onDeleted);
