#pragma once

#include "app/kit/form.h"
#include "app/records/listings.h"

// What a listing is written with, besides the fields of any other form.

// What it is about, which decides what else is asked.
struct ListingKindField {
    FormChoice<TypeAnnonce> kind;
    View build(Context& context) const;
};

// A brand that the catalogue knows, or another by its name.
struct BrandField {
    FormChoice<BrandChoice> brand;
    class State;
    static OpenedPart open();
};

// What others will read in place of the price. Nothing while that isn't a discount.
struct DiscountPreview {
    std::optional<qint64> price, percent;
    View build(Context& context) const;
};

// Not asked, but told: it is that of the account.
struct ListingTown {
    QString town;
    View build(Context& context) const;
};
