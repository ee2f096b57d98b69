#pragma once

#include "engine/views/view.h"

// "/bilan-modeles": what each model earned or cost.
struct ModelReportScreen {
    View build(Context& context) const;
};
