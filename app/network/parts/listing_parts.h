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

// The content of a batch that has just come in, or else its description.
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

// --- many listings at once

// Listings stand in columns, and each arrival has a row to itself. Within a Scroll only the rows in sight are built,
// since there may be thousands.
struct ListingRows {
    std::shared_ptr<const std::vector<PublicationModel>> listings;
    View build(Context& context) const;
};

// A few on one line, which scrolls sideways.
struct ListingStrip {
    std::vector<PublicationModel> listings;
    View build(Context& context) const;
};
struct ArrivalStrip {
    std::vector<PublicationModel> listings;
    View build(Context& context) const;
};
struct ListingStripSkeleton {  // as large as what comes
    View build(Context& context) const;
};

// In place of one section of a page, the others of which are there.
struct SectionFailure {
    QString message;
    std::function<void()> onRetry;
    QString what = {};  // for who hears the button alone
    View build(Context& context) const;
};

// --- what the user can like, put aside or follow, each with one tap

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
    bool isForGood = false;  // it can't be taken back here
    View build(Context& context) const;
};
