#pragma once

#include "app/records/enumerations.h"
#include "engine/providers.h"

// The user's choices of how the program looks. A choice holds at once; storing it may fail in silence.

extern const Loader<ModeTheme> themeModeProvider;
void setThemeMode(const Providers& providers, ModeTheme mode);

extern const Loader<StyleInterface> interfaceStyleProvider;
void setInterfaceStyle(const Providers& providers, StyleInterface style);

// The present choice, also before the stored one is known. `watcher` is whatever has a `watch`.
template <class Watcher>
ModeTheme currentThemeMode(Watcher& watcher) {
    const auto& mode = watcher.watch(themeModeProvider);
    return mode.hasData() ? *mode : ModeTheme::clair;
}
template <class Watcher>
StyleInterface currentInterfaceStyle(Watcher& watcher) {
    const auto& style = watcher.watch(interfaceStyleProvider);
    return style.hasData() ? *style : StyleInterface::tolvi;
}
