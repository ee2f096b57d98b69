#pragma once

#include "app/core/api_client.h"
#include "app/records/listings.h"

// The shops of the network, as the others see them.

extern const Loader<VitrineModel, qint64> shopPageProvider;  // any of them, by its id

// --- the user's own

// The one worked in, as the others see it; none for who has no shop of their own.
extern const Loader<std::optional<VitrineModel>> showcaseProvider;

// A shop's logo, and the photo behind its name. It may have neither.
struct ShopImages {
    std::optional<FormPart> logo, cover;
    bool isEmpty() const { return !logo && !cover; }
};

// Its name, where it is, how it is reached, and whether others find its stock. Images that aren't given stay, and so
// does what another device has changed since the shop was `shown`.
Task<void> saveShop(Providers providers, BoutiqueModel shown, BoutiqueModel typed, ShopImages images = {});

struct NewShop {
    QString name, address;
    DateTime begun;  // when its form was opened
};
bool mayOpenShop(const std::optional<SessionModel>& session);
Task<BoutiqueModel> createShop(Providers providers, NewShop shop);
