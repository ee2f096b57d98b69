#pragma once

#include "engine/views/view.h"

// "/admin/astuces": the tips that the dashboards show.
struct AdminTipsScreen {
    View build(Context& context) const;
};
