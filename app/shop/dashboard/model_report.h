#pragma once

#include "engine/views/view.h"

// "/bilan-modeles": what each model earned or cost.
struct ModelReportScreen {
    class State;
    static OpenedPart open();
};
