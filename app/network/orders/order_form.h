#pragma once

#include "app/records/listings.h"
#include "engine/tasks.h"
#include "engine/views/view.h"

// "/commandes/nouvelle": ordering phones from another shop.
struct OrderForm {
    std::optional<PublicationModel> listing = {};  // to begin with
    class State;
    static OpenedPart open();
};
