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

// Gives them to the user's first shop. False when they did not arrive.
Task<bool> uploadShopImages(Providers providers, ShopImages images);
