#pragma once

#include <any>

#include "engine/views/view.h"

// The screens, as the frame around the pages needs them, which lies below them: app/routes.cpp has both functions.

View screenAt(const QString& location, const std::any& extra = {});

View workBesideScreens();  // shows nothing, and goes on whichever screen is open
