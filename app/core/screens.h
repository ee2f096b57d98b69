#pragma once

#include <any>

#include "engine/views/view.h"

// What the frame around the pages has from the screens above it.

View screenAt(const QString& location, const std::any& extra = {});

View workBesideScreens();  // shows nothing, and goes on whichever screen is open
