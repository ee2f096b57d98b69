#pragma once

#include "engine/views/view.h"

// The frame of editing dialogs: what is asked for in the middle, and the button that saves it always in sight. Enter
// saves from every field; on other buttons, and on a choice still to be made, it does what they do.
struct FormSheet {
    QString title, subtitle = {};
    View leading = {};  // before the title
    std::vector<View> fields = {};
    QString error = {};
    QString saveLabel = "Enregistrer";
    bool isSaving = false;
    std::function<void()> onSave = {};
    View actions = {};  // instead of the button
    class State;
    static OpenedPart open();
};

// The head of any sheet.
struct SheetHeader {
    QString title, subtitle = {};
    View leading = {};
    View build(Context& context) const;
};

struct SheetCloseButton {
    View build(Context& context) const;
};
