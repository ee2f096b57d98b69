#pragma once

#include "app/core/api_client.h"
#include "app/records/listings.h"

// What a shop does with its own listings. All of it fails with ApiException, and shows wherever the listing is shown.

extern const Loader<std::vector<PublicationModel>> hiddenListingsProvider;  // those that only the shop itself sees

bool isHidden(const PublicationModel& listing);
QString stateOf(const PublicationModel& listing);  // En ligne, Épuisée

Task<void> hideListing(Providers providers, PublicationModel listing);
Task<void> republishListing(Providers providers, PublicationModel listing);
Task<void> markSoldOut(Providers providers, PublicationModel listing);
Task<void> deleteListing(Providers providers, PublicationModel listing);
Task<void> deletePhoto(Providers providers, PublicationModel listing, qint64 photo);

// What can be changed of one.
struct ListingEdit {
    QString title, text, town;
    std::optional<qint64> price, discount, battery;  // before the discount, which is in percent
    std::optional<qint64> quantity;                  // none leaves it as it is
    bool isNegotiable = false, isFlashSale = false;
    bool operator==(const ListingEdit&) const = default;
};
ListingEdit editOf(const PublicationModel& listing);
Task<void> saveListing(Providers providers, PublicationModel listing, ListingEdit edit);
