#pragma once

#include "engine/views/view.h"

// In place of a section that this version doesn't have yet.
struct PageToCome {
    QString path;
    bool operator==(const PageToCome&) const = default;
    View build(Context& context) const;
};
