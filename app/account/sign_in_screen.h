#pragma once

#include "engine/views/view.h"

// Where everybody without a session arrives: a wide window shows a code for the phone first, and asks for the number
// and the secret code on request.
struct SignInScreen {
    class State;
    static OpenedPart open();
};
