#pragma once

#include "engine/views/field.h"

// The one search field: at the head of lists and pickers. Enter and the arrows lead to what was found below, the next
// Enter takes it, and whatever is typed begins the next search: the focus stays here.
struct SearchField {
    QString hint;
    std::optional<TextControl> control = {};
    QString text = {};         // what the owner searches for: emptied there, the field empties
    bool followsText = false;  // and takes over any other text that the owner comes to search for
    bool takesFocus = false;
    bool takesScans = false;  // a scan gun may type here
    Millis delay = 0ms;       // waits for a pause in the typing
    std::function<void(const QString& text)> onChanged;
    bool isSearching = false;                // what stands below isn't yet for this text: keys wait for it
    std::function<bool()> onSubmitted = {};  // true when Enter is dealt with, and needn't lead to a hit
    View action = {};                        // a button beside it
    class State;
    static OpenedPart open();
};
