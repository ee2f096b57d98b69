#pragma once

#include "engine/views/view.h"

// "/tableau-de-bord": how the shop is doing today, and the ways to what is done all day.
struct DashboardScreen {
    View console;  // what administrators see instead
    class State;
    static OpenedPart open();
};

// "/bilan-modeles": what each model earned or cost.
struct ModelReportScreen {
    class State;
    static OpenedPart open();
};

// "/statistiques": what a period brought in.
struct StatisticsScreen {
    View build(Context& context) const;
};
