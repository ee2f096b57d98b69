#pragma once

#include <any>

#include "engine/views/view.h"

// What the frame around the pages has from the screens above it.

View screenAt(const QString& location, const std::any& extra = {});

// From whichever page is open.
Task<void> openStockEntry(Context from);
Task<void> openNewSale(Context from);  // at the counter for who works there, else in the form

View workBesideScreens();  // shows nothing, and goes on whichever screen is open
