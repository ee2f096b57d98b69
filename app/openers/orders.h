#pragma once

#include "app/records/listings.h"
#include "engine/tasks.h"

class Context;

// Ordering phones from another shop, with a listing to begin with. Gives whether the order was sent.
Task<bool> openNewOrder(Context from, std::optional<PublicationModel> listing = {});
