#pragma once

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/text_fields.h"

// The frame of editing dialogs: what is asked for in the middle, and the button that saves it always in sight. Enter
// leads to the next line that is still empty, and saves where none is left: see SubmitOnEnter. With it come the usual
// fields, and the dialog around it.
struct FormSheet {
    QString title, subtitle = {};
    View leading = {};  // before the title
    std::vector<View> fields = {};
    const FormState* form = nullptr;
    QString error = {};
    QString saveLabel = "Enregistrer";
    bool isSaving = false;
    std::function<void()> onSave = {};
    std::vector<AppButton> actions = {};  // instead of the usual buttons, the main one last
    class State;
    static OpenedPart open();
};

// The same for a form that is a page of its own, which asks before it is left.
struct FormPage {
    QString title, subtitle = {};
    std::vector<View> fields;
    const FormState& form;
    QString saveLabel = "Enregistrer";
    std::function<void()> onSave;
    std::optional<bool> holdsEntry = {};         // where the page knows it better, see UnsavedInputGuard
    std::optional<Question> leaveQuestion = {};  // instead of the usual one
    double maxWidth = 560;
    std::vector<AppButton> actions = {};  // instead of the usual button, the main one last
    View build(Context& context) const;
};

// For whoever has gone on to another page, and can't see there why it was refused.
void tellRefusal(const Context& page, const FormState& form, const QString& title);

// The head of any sheet.
struct SheetHeader {
    QString title, subtitle = {};
    View leading = {};
    View build(Context& context) const;
};

// The foot of a dialog: as wide as their labels, at the right.
struct SheetFoot {
    std::vector<View> actions;
    View alert = {};
    View build(Context& context) const;
};

struct SheetCloseButton {
    View build(Context& context) const;
};
