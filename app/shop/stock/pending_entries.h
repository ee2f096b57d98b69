#pragma once

#include "engine/views/view.h"

// Entries that wait for a connection, or that the service has refused. Nothing while there are none.
struct PendingEntriesBanner {
    View build(Context& context) const;
};
