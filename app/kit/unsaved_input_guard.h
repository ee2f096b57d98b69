#pragma once

#include "app/kit/confirm_dialog.h"
#include "engine/views/view.h"

class FormState;

// How a sheet or page says that it holds something typed or chosen: the user then leaves it only after the question
// "Abandonner la saisie ?", and finds it again after a look elsewhere. Sheets have one already.
struct UnsavedInputGuard {
    View child;
    std::optional<bool> holds = {};         // left out, it holds something once that was typed or chosen within
    std::optional<Question> question = {};  // instead of the usual one, where nothing is lost by leaving
    bool mayBeRecorded = false;             // though it isn't known: the usual question says so
    class State;
    static OpenedPart open();
};

Task<bool> askToGiveUpEntry(Context from, bool mayBeRecorded = false);  // that question

// Tells the guard that something was typed or chosen. The kit's own fields and choices do so by themselves.
void noteEntry(const Context& within);
void forgetEntry(const Context& within);  // nothing of it is left to be saved
void noteWhetherRecorded(const Context& within, const FormState& form);

// For content above a form that belongs to none: what is typed there isn't noted.
View outsideForms(View child);
