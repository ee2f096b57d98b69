#pragma once

#include "engine/views/view.h"

// Entries that wait for a connection, or that the service has refused. Nothing while there are none.
struct PendingEntriesBanner {
    View build(Context& context) const;
};

// Invisible: sends these entries by itself, whichever screen is open.
struct PendingEntriesSending {
    class State;
    static OpenedPart open();
};
