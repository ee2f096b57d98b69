/*
 * Holds the photos handed over together with the user of that moment, and gives them out only to a
 * matching user.
 */
#include "app/network/services/shared_photos.h"

#include "app/core/session_store.h"

const Provider<SharedPhotos> sharedPhotosProvider{[](Ref&) { return SharedPhotos{}; }};

void sharePhotos(const Providers& providers, std::vector<ListingPhoto> photos) {
    providers.set(sharedPhotosProvider, {std::move(photos), providers.read(currentUserProvider)});
}

std::vector<ListingPhoto> waitingPhotos(const Providers& providers) {
    const SharedPhotos& shared = providers.read(sharedPhotosProvider);
    // User 0 matches everyone; otherwise another user gets an empty list, and the photos stay.
    const bool isForAnother = shared.user != 0 && shared.user != providers.read(currentUserProvider);
    return isForAnother ? std::vector<ListingPhoto>{} : shared.photos;
}
