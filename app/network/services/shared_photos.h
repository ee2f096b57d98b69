#pragma once

#include "app/records/listings.h"
#include "engine/providers.h"

// Photos that another program has handed over. They wait until a listing takes them: for the user who was signed in
// then, or else for whoever signs in next.
struct SharedPhotos {
    std::vector<ListingPhoto> photos = {};
    qint64 user = 0;
    bool operator==(const SharedPhotos&) const = default;
};
extern const Provider<SharedPhotos> sharedPhotosProvider;

void sharePhotos(const Providers& providers, std::vector<ListingPhoto> photos);
std::vector<ListingPhoto> waitingPhotos(const Providers& providers);  // for the user of now
