#pragma once

#include "app/core/api_client.h"
#include "engine/views/view.h"

// What a shop is known by: its logo, and the photo behind its name. It may have neither.

struct ShopImages {
    std::optional<FormPart> logo, cover;
    bool isEmpty() const { return !logo && !cover; }
};

// Folded until somebody wants to choose one.
struct ShopImagesCard {
    ShopImages images;
    std::function<void(ShopImages images)> onChanged;
    class State;
    static OpenedPart open();
};

// Gives them to the user's first shop. False when they did not arrive.
Task<bool> uploadShopImages(Providers providers, ShopImages images);
