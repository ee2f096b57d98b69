#pragma once

#include "engine/views/view.h"

// "/compte/modifier": the user's card, as other sellers see it.
struct ProfileEditScreen {
    View build(Context& context) const;
};
