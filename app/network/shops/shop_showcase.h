#pragma once

#include "app/kit/message_state.h"
#include "app/records/listings.h"
#include "engine/views/view.h"

// A shop as the others see it: who it is, what can be done about it, and what it offers.
struct ShopShowcase {
    VitrineModel page;
    View ways = {}, onCover = {};
    std::vector<PublicationModel> hidden = {};  // that the others don't see
    View build(Context& context) const;
};
View showcaseWhileLoading(const LoadState& state, std::function<void()> onRetry);
