#pragma once

#include "engine/views/view.h"

// Emojis by subject, those picked last before all others. It stays open, so that several can be picked.
struct EmojiPanel {
    std::function<void(const QString& emoji)> onPick;
    class State;
    static OpenedPart open();
};
