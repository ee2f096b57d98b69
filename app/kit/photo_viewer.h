#pragma once

#include "engine/views/view.h"

// Photos across the whole window, one at a time: swiped, or turned with the arrow keys, and enlarged by a double tap or
// the wheel. Without photos nothing opens.
Task<void> showGalleryViewer(Context from, QStringList addresses, int first = 0);
