#pragma once

#include "engine/views/view.h"

// The way to the assistant, for shops that have her.
struct AssistantButton {
    bool operator==(const AssistantButton&) const = default;
    View build(Context& context) const;
};
