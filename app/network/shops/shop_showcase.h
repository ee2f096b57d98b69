#pragma once

#include "app/kit/message_state.h"
#include "app/network/services/shops.h"
#include "engine/views/view.h"

// The owner's hidden listings. None where they aren't asked for.
using HiddenListings = std::optional<std::vector<PublicationModel>>;

// A shop as the others see it: who it is, what can be done about it, and what it offers.
struct ShopShowcase {
    VitrineModel page;
    View actions = {}, onCover = {};
    HiddenListings hidden = {};
    View build(Context& context) const;
};
View showcaseWhileLoading(const LoadState& state, std::function<void()> onRetry);

// The head of a shop's page: the photo behind its name, and the logo on the photo's edge.
struct ShopPictures {
    BoutiqueModel shop;
    ShopImages picked = {};  // in place of those that the service has
    View onCover = {}, besideLogo = {};
    View build(Context& context) const;
};

// Opens the form in which the owner changes the shop's names, address and pictures.
struct EditShowcaseButton {
    BoutiqueModel shop;
    View build(Context& context) const;
};
