#pragma once

#include <any>

#include "engine/views/view.h"

// What the frame around the pages needs of the screens, which lie above it: app/routes.cpp has both functions.

View screenAt(const QString& location, const std::any& extra = {});

View workBesideScreens();  // shows nothing, and goes on whichever screen is open
