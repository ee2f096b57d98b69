#pragma once

#include "app/kit/code_scan.h"
#include "app/kit/theme.h"
#include "engine/views/overlay.h"
#include "tests/support/test_app.h"

// A part of the kit within a window of the program.
inline View inWindow(View view, bool isWide = true) {
    return ScanGun{withTheme(chooseTheme(false, isWide), OverlayHost{std::move(view)})};
}
