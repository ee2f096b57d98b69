#pragma once

#include "app/records/listings.h"
#include "engine/tasks.h"

class Context;

// Ordering phones from another shop. The first gives whether the order was sent.
Task<bool> openNewOrder(Context from);
Task<void> orderListing(Context from, PublicationModel listing);

// The orders delivered between the user and somebody else, to be reviewed.
Task<void> openOrdersToReview(Context from, qint64 person, QString name);
