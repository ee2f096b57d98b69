#pragma once

#include "app/records/listings.h"
#include "engine/views/view.h"

// What a batch that has just come in holds, or else what is said of it.
struct LotLines {
    PublicationModel listing;
    int mostShown = 0;  // where it is one of many: small, and the rest is counted
    View build(Context& context) const;
};
