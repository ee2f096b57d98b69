#pragma once

#include "app/kit/unsaved_input_guard.h"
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

// ---

Overlay adaptiveSheet(View content, const SheetOptions& options = {});

template <class T>
Task<std::optional<T>> showAdaptiveSheet(Context from, View content, SheetOptions options) {
    return showOverlay<T>(std::move(from), adaptiveSheet(std::move(content), options));
}
