#pragma once

#include "app/kit/defects_field.h"
#include "app/kit/photo_picker.h"
#include "app/network/parts/listing_form.h"

// All that a listing is written with, and what its kind asks for. What isn't asked for stays until the kind is chosen
// again.
struct ListingEntry {
    explicit ListingEntry(FormState& form);

    ListingDraft draft() const;  // all that was typed
    ListingDraft asked() const;  // without what its kind doesn't ask for
    void fill(const ListingDraft& draft) const;
    void add(const std::vector<ListingPhoto>& more) const;  // as many as there is room for
    std::vector<std::pair<FormField, QString>> refusals() const;

    bool asksForLock() const;  // of the device's account
    bool hasDetails() const;   // what most listings do without
    bool areDetailsRefused() const;

    const FormChoice<TypeAnnonce> kind;
    const FormText title, text;
    const FormNumber price, discount, quantity, battery;
    const FormChoice<BrandChoice> brand;
    const FormChoice<PickedPhotos> photos;
    const TypedLot lot;
    const TypedDefects defects;
    const FormChoice<std::optional<QString>> sim, lock;
    const FormChoice<bool> isNegotiable, isFlashSale, takesExchange, isDelivered;
};

inline constexpr int mostListingPhotos = 10, listingPhotoWidth = 1600;
