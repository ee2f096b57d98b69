#pragma once

#include "engine/views/view.h"

// "/statistiques": what a period brought in.
struct StatisticsScreen {
    View build(Context& context) const;
};
