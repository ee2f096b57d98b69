#pragma once

#include "engine/views/view.h"

// What there is to say of the program as a whole. It takes no room while that is nothing.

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
