#pragma once

#include "engine/views/view.h"

// "/inscription": an account, its shop and its stock, opened at once.
struct RegistrationScreen {
    class State;
    static OpenedPart open();
};
