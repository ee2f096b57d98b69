#pragma once

#include "app/records/statistics.h"
#include "engine/views/view.h"

// Tiles for what the shop sold, received, is owed and is worth. Each tile opens the page that tells more.
struct SummaryTiles {
    TableauDeBord figures;
    View build(Context& context) const;
};
View tileGrid(std::vector<View> tiles);  // in four columns, two or one, as there is room
