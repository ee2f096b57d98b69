#pragma once

#include "app/records/listings.h"
#include "engine/views/view.h"

// The photos of a listing, one at a time. A tap shows them across the window.
struct ListingGallery {
    PublicationModel listing;
    class State;
    static OpenedPart open();
};
