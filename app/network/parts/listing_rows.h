#pragma once

#include "app/records/listings.h"
#include "engine/views/view.h"

// Many listings at once.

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
struct ListingStripSkeleton {  // keeps the place of what comes
    bool operator==(const ListingStripSkeleton&) const = default;
    View build(Context& context) const;
};

// In place of one section of a page, the others of which are there.
struct SectionFailure {
    QString message;
    std::function<void()> onRetry;
    QString what = {};  // for who hears the button alone
    View build(Context& context) const;
};
