#pragma once

#include "app/records/listings.h"
#include "engine/views/view.h"

// A new listing. What is typed is kept on this computer until the service has it.
struct ListingEditor {
    std::optional<ListingDraft> begunWith = {};  // for a search that was asked for: its kind and its title
    class State;
    static OpenedPart open();
};

// Beside all pages: photos that another program hands over lead to a new listing. It shows nothing.
struct SharedPhotosIntake {
    class State;
    static OpenedPart open();
};
