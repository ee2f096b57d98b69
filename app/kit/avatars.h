#pragma once

#include "engine/views/view.h"

// A person or a shop: the photo, and the initials until it is there.
struct InitialsAvatar {
    QString name;
    QString photo = {};  // as the service names it
    double size = 40;
    int letters = 2;
    std::optional<double> radius = {};  // round when left out
    QColor fill = {}, ink = {};
    bool operator==(const InitialsAvatar&) const = default;
    View build(Context& context) const;
};

// In chips and lines of small text.
struct MiniAvatar {
    QString name;
    QString photo = {};
    bool operator==(const MiniAvatar&) const = default;
    View build(Context& context) const;
};
