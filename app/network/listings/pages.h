#pragma once

#include "engine/views/view.h"

// The screens of the shop's own listings.
struct MyListingsScreen {
    View build(Context& context) const;
};

// Corrects a listing of the user's own. Ends when the page is left.
Task<void> openListingEdit(Context from, qint64 listing);
