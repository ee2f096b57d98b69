#pragma once

#include "app/records/listings.h"
#include "engine/views/view.h"

// What a batch that has just come in holds, or else what is said of it.
struct LotLines {
    PublicationModel listing;
    View build(Context& context) const;
};
