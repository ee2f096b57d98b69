#pragma once

#include "engine/views/view.h"

// "/inscription": an account, its shop and its stock, opened at once.
struct RegistrationScreen {
    View build(Context& context) const;
};
