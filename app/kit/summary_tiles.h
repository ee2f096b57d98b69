#pragma once

#include "app/records/statistics.h"
#include "engine/views/view.h"

// Tiles for what the shop sold, received, is owed and is worth. Each tile opens the page that tells more.
struct SummaryTiles {
    TableauDeBord figures;
    QString period = {};  // of the first two; the others tell what is so now
    View build(Context& context) const;
};
View summaryGrid(const QString& period, const std::vector<View>& tiles);  // of the four, or of their shapes
