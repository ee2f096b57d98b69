#pragma once

#include "app/kit/confirm_dialog.h"
#include "engine/views/overlay.h"

// Forms, pickers and questions above the screen: dialogs while the window is wide, sheets that rise from the bottom
// edge while it is narrow. Typed text isn't lost without a question.

struct SheetOptions {
    double dialogWidth = 384;
    bool guardsInput = true;  // off where typing only searches
};

// Gives what the content closes with through closeOverlay, or nothing when the user leaves it.
template <class T>
Task<std::optional<T>> showAdaptiveSheet(Context from, View content, SheetOptions options = {});

// Does as Escape would, for buttons within.
void leaveSheet(const Context& within);

// How a sheet or page says that it holds something typed or chosen: the user then leaves it only after the question
// "Abandonner la saisie ?", and finds it again after a look elsewhere. Sheets have one already.
struct UnsavedInputGuard {
    View child;
    std::optional<bool> holds = {};         // left out, it holds something once that was typed or chosen within
    std::optional<Question> question = {};  // instead of the usual one, where nothing is lost by leaving
    class State;
    static OpenedPart open();
};

Task<bool> askToGiveUpEntry(Context from);  // that question

// Tells the guard that something was typed or chosen. The kit's own fields and choices do so by themselves.
void noteEntry(const Context& within);
void forgetEntry(const Context& within);  // nothing of it is left to be saved

// ---

Overlay adaptiveSheet(View content, const SheetOptions& options = {});

template <class T>
Task<std::optional<T>> showAdaptiveSheet(Context from, View content, SheetOptions options) {
    return showOverlay<T>(std::move(from), adaptiveSheet(std::move(content), options));
}
