/*
 * Holds each choice of look in a loader that starts from the stored name; a setter changes the
 * loader first and then stores, so watchers don't wait for storage.
 */
#include "app/core/preferences.h"

#include "app/core/secure_storage.h"

constexpr auto themeModeKey = "tolvi_apparence";
constexpr auto interfaceStyleKey = "tolvi_style";

template <class Choice>
static Task<Choice> storedChoice(QString key, Choice usual) {
    const auto name = co_await storedTextOrNone(key);
    // A missing name, or one that matches no member, gives the usual choice.
    co_return name ? memberNamed<Choice>(*name).value_or(usual) : usual;
}

// The fallback has to equal the one in currentThemeMode, or the look would change once loading
// ends.
const Loader<ModeTheme> themeModeProvider{[](Ref) { return storedChoice(themeModeKey, ModeTheme::clair); }};

void setThemeMode(const Providers& providers, ModeTheme mode) {
    providers.setData(themeModeProvider, mode);
    keepText(themeModeKey, nameOf(mode));
}

const Loader<StyleInterface> interfaceStyleProvider{
    [](Ref) { return storedChoice(interfaceStyleKey, StyleInterface::tolvi); }};

void setInterfaceStyle(const Providers& providers, StyleInterface style) {
    providers.setData(interfaceStyleProvider, style);
    keepText(interfaceStyleKey, nameOf(style));
}
