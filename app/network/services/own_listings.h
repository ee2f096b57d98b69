#pragma once

#include "app/core/paged_list.h"
#include "app/records/listings.h"

// Changes to the shop's own listings. They fail with ApiException, and show wherever the listing is shown.

extern const PagedList<PageModel<PublicationModel>, Nothing> ownListingsProvider;  // the latest first
extern const Loader<std::vector<PublicationModel>> hiddenListingsProvider;  // those that only the shop itself sees

bool isHidden(const PublicationModel& listing);
QString stateOf(const PublicationModel& listing);  // En ligne, Épuisée

// A new listing is kept by the service, and nobody else sees it before it is published.
struct NewListing {
    qint64 shop = 0;
    ListingDraft draft;
    DateTime begun;  // when its form was opened
};
Task<void> prepareListing(Providers providers);
Task<PublicationModel> createListing(Providers providers, NewListing listing);

Task<void> hideListing(Providers providers, PublicationModel listing);
Task<void> republishListing(Providers providers, PublicationModel listing);
Task<void> markSoldOut(Providers providers, PublicationModel listing);
Task<void> deleteListing(Providers providers, PublicationModel listing);
Task<void> deletePhoto(Providers providers, PublicationModel listing, qint64 photo);

// The parts of a listing that can be changed.
struct ListingEdit {
    QString title, text, town;
    std::optional<qint64> price, discount, battery;  // before the discount, which is in percent
    std::optional<qint64> quantity;                  // none leaves it as it is
    bool isNegotiable = false, isFlashSale = false;
    bool operator==(const ListingEdit&) const = default;
};
ListingEdit editOf(const PublicationModel& listing);
Task<void> saveListing(Providers providers, PublicationModel listing, ListingEdit edit);
