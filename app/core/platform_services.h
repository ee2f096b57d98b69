#pragma once

#include "engine/views/view.h"

// Whether the platform has the service behind a channel that isn't answered everywhere. What needs it is shown only
// then.
bool isOffered(const Context& context, const char* channel);  // for what is built now, and again once it is known
Task<bool> isOffered(Providers providers, QString channel);
