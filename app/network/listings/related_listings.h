#pragma once

#include "app/records/listings.h"
#include "engine/views/view.h"

// Where one goes on from a listing. Neither shows anything while it has nothing to offer.

struct ShopListings {  // the others of the same shop
    PublicationModel listing;
    View build(Context& context) const;
};

struct SimilarListings {  // of other shops
    PublicationModel listing;
    View build(Context& context) const;
};
