#pragma once

#include "engine/views/overlay.h"

// Forms, pickers and questions above the screen: dialogs in a wide window, sheets that rise from the bottom edge in a
// narrow one. Typed text isn't lost without a question.

struct SheetOptions {
    double dialogWidth = 384;
    double heightFraction = 0.92;  // of the window, at most: for sheets
    bool guardsInput = true;       // off where typing only searches
};

// Gives what the content closes with through closeOverlay, or nothing when the user leaves it.
template <class T>
Task<std::optional<T>> showAdaptiveSheet(Context from, View content, SheetOptions options = {});

// A sheet in a wide window too.
template <class T>
Task<std::optional<T>> showKitSheet(Context from, View content);

// What Escape does, for buttons within.
void leaveSheet(const Context& within);

// Asks "Abandonner la saisie ?" before the user leaves a sheet or page whose fields were touched.
struct UnsavedInputGuard {
    View child;
    bool ignoresClicksOutside = false;  // once touched
    class State;
    static OpenedPart open();
};

// ---

Overlay adaptiveSheet(const Context& from, View content, const SheetOptions& options);
Overlay kitSheet(const Context& from, View content);

template <class T>
Task<std::optional<T>> showAdaptiveSheet(Context from, View content, SheetOptions options) {
    Overlay sheet = adaptiveSheet(from, std::move(content), options);
    return showOverlay<T>(std::move(from), std::move(sheet));
}

template <class T>
Task<std::optional<T>> showKitSheet(Context from, View content) {
    Overlay sheet = kitSheet(from, std::move(content));
    return showOverlay<T>(std::move(from), std::move(sheet));
}
