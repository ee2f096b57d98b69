#pragma once

#include "app/kit/confirm_dialog.h"
#include "engine/views/view.h"

class FormState;

// How a sheet or page says that it holds something typed or chosen: the user then leaves it only after the question
// "Abandonner la saisie ?", and finds it again after a look elsewhere. Sheets have one already.
struct UnsavedInputGuard {
    View child;
    std::optional<bool> holds = {};         // left out, it holds something once that was typed or chosen within
    std::optional<Question> question = {};  // instead of the usual one
    class State;
    static OpenedPart open();
};

Question giveUpQuestion(bool isInDoubt = false);  // the usual one; it tells that the entry may be recorded all the same

// Tells the guard that something was typed or chosen. The kit's own fields and choices do so by themselves.
void noteEntry(const Context& within);
void forgetEntry(const Context& within);                                      // nothing of it is left to be saved
void noteForm(const Context& within, const std::weak_ptr<FormState*>& form);  // whose doubts the question tells

// For content above a form that belongs to none: what is typed there isn't noted.
View outsideForms(View child);
