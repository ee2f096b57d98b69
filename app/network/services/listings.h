#pragma once

#include "app/core/api_client.h"
#include "app/records/listings.h"

// Listings that shops publish to each other.

extern const Loader<PublicationModel, qint64> listingProvider;  // one, by its id

// Other shops' listings, the newest first, or those that match the text.
Task<std::vector<PublicationModel>> findOffers(Providers providers, QString search);

// A few of those that are like another listing.
struct LikenessSearch {
    qint64 listing = 0;
    QString text = {};
    bool operator==(const LikenessSearch&) const = default;
};
LikenessSearch searchForAlike(const PublicationModel& listing);
extern const Loader<std::vector<PublicationModel>, LikenessSearch> similarListingsProvider;

// --- reporting one; fails with ApiException

extern const std::vector<std::pair<QString, QString>> listingReportReasons;  // as the service knows them, and the user
Task<void> reportListing(Providers providers, qint64 listing, QString reason, QString details);
