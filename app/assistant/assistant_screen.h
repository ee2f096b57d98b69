#pragma once

#include "engine/views/view.h"

// Talking with the assistant: questions, and sales or goods that arrive, which are told and then shown in the usual
// forms. She records nothing herself. The talk ends with the page.
struct AssistantScreen {
    class State;
    static OpenedPart open();
};
