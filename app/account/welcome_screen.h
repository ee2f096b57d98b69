#pragma once

#include "engine/views/view.h"

// "/bienvenue": the ways in, for whoever has no session.
struct WelcomeScreen {
    View build(Context& context) const;
};
