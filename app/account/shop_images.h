#pragma once

#include "app/network/services/shops.h"
#include "engine/views/view.h"

// The logo and the photo of a shop that is about to open. Folded until somebody wants to choose one.
struct ShopImagesCard {
    ShopImages images;
    std::function<void(ShopImages images)> onChanged;
    class State;
    static OpenedPart open();
};

// Gives the images to the user's first shop, once it is open. The page with the form closes as soon as somebody is
// signed in, so a failure is told in a place around it, which has to be found beforehand.
Context placeAroundPages(const Context& page);
Task<void> giveShopImages(Context around, ShopImages images);
