#pragma once

#include "engine/views/view.h"

// Narrow lines below the title bar, about the program as a whole. They take no room while there is nothing to say.

struct UpdateReadyBanner {
    QString version;
    bool isInstalling = false;
    std::function<void()> onRestart;
    View build(Context& context) const;
};

struct OfflineBanner {
    bool operator==(const OfflineBanner&) const = default;
    View build(Context& context) const;
};
