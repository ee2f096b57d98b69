#include "app/network/services/shared_photos.h"

const Provider<std::vector<ListingPhoto>> sharedPhotosProvider{[](Ref&) { return std::vector<ListingPhoto>{}; }};
