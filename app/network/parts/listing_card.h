#pragma once

#include "app/records/listings.h"
#include "engine/views/view.h"

// A listing among others. A tap opens it.
struct ListingCard {
    PublicationModel listing;
    View build(Context& context) const;
};

// A batch that has just come in, with the first of its models. Where batches stand by themselves.
struct ArrivalCard {
    PublicationModel listing;
    View build(Context& context) const;
};

// --- pieces that its page shows, too

// What a batch that has just come in holds, or else what is said of it.
struct LotLines {
    PublicationModel listing;
    int mostShown = 0;  // where it is one of many: small, and the rest is counted
    View build(Context& context) const;
};

// Laid over the photo: its kind, a flash sale, the discount.
View listingBadges(const PublicationModel& listing);
View conditionBadge(const PublicationModel& listing);  // nothing when it isn't told

// Over a photo of what is gone.
struct SoldOutVeil {
    double radius = 0;
    bool operator==(const SoldOutVeil&) const = default;
    View build(Context& context) const;
};
