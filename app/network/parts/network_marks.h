#pragma once

#include "app/records/listings.h"
#include "engine/views/view.h"

// What the user can like, put aside or follow, each with one tap.

struct LikeButton {
    PublicationModel listing;
    bool isOnPhoto = false;  // small, and without a count while nobody likes it
    View build(Context& context) const;
};

struct FavouriteButton {  // on a photo
    PublicationModel listing;
    View build(Context& context) const;
};

// Nothing for one's own shop.
struct FollowButton {
    VitrineModel shop;
    View build(Context& context) const;
};
