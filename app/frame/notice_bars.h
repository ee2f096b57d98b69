#pragma once

#include "engine/views/view.h"

// Notices about the program as a whole. They take no room while there is nothing to say.

// A line below the title bar.

struct UpdateReadyBanner {
    QString version;
    bool isInstalling = false;
    std::function<void()> onRestart;
    View build(Context& context) const;
};

// Within the title bar: the line goes and comes at any time, and nothing may move under the pointer.
struct OfflineNotice {
    bool operator==(const OfflineNotice&) const = default;
    View build(Context& context) const;
};
