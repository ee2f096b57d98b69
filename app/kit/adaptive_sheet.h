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

// How a sheet or page says that it holds something typed or chosen: the user then leaves it only after the question
// "Abandonner la saisie ?", and finds it again after a look elsewhere. Sheets have one already.
struct UnsavedInputGuard {
    View child;
    std::optional<bool> holds = {};     // for who knows it better, as a basket does; else once a field was touched
    bool ignoresClicksOutside = false;  // while it holds something
    class State;
    static OpenedPart open();
};

Task<bool> askToGiveUpEntry(Context from);  // that question

// Something was chosen within: the parts of the kit that offer choices tell it themselves.
void noteEntry(const Context& within);
void forgetEntry(const Context& within);  // nothing of it is left to be saved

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
