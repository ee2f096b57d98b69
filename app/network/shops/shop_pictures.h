#pragma once

#include "app/network/services/shops.h"
#include "engine/views/view.h"

// The head of a shop's page: the photo behind its name, and the logo on the photo's edge.
struct ShopPictures {
    BoutiqueModel shop;
    ShopImages picked = {};  // in place of those that the service has
    View onCover = {}, besideLogo = {};
    View build(Context& context) const;
};

struct ShopPicturesSkeleton {
    bool operator==(const ShopPicturesSkeleton&) const = default;
    View build(Context& context) const;
};
