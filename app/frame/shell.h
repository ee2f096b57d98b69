#pragma once

#include "engine/views/view.h"

// The frame around the pages of a signed-in user: in a wide window the sidebar and the section header. It stays the
// same tree on every page and at every width, so that no page loses what it holds.
struct Shell {
    bool isWide = true, isFramed = false;
    bool operator==(const Shell&) const = default;
    View build(Context& context) const;
};

// Whether the page that is shown has such a frame in a wide window.
bool isPageFramed(Context& context);
