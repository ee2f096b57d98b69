#pragma once

#include "engine/views/view.h"

// How the goods of a depot have moved, page by page. For wide windows.
struct StockMovementsTable {
    View build(Context& context) const;
};
