#pragma once

#include "engine/views/view.h"

// Entries that wait for a connection, or that the service has refused. Nothing while there are none.
struct PendingEntriesBanner {
    View build(Context& context) const;
};

// Shows nothing: as long as it is there, they go out by themselves, whichever screen is open.
struct PendingEntriesSending {
    class State;
    static OpenedPart open();
};
