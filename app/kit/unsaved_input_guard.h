#pragma once

#include "app/kit/confirm_dialog.h"
#include "engine/views/view.h"

// How a sheet or page says that it holds something typed or chosen: the user then leaves it only after the question
// "Abandonner la saisie ?", and finds it again after a look elsewhere. Sheets have one already.
struct UnsavedInputGuard {
    View child;
    std::optional<bool> holds = {};         // left out, it holds something once that was typed or chosen within
    std::optional<Question> question = {};  // instead of the usual one, where nothing is lost by leaving
    class State;
    static OpenedPart open();
};

// That question. Of an entry that was begun then, it tells when it may be recorded already.
Task<bool> askToGiveUpEntry(Context from, DateTime begun = now());

// Tells the guard that something was typed or chosen. The kit's own fields and choices do so by themselves.
void noteEntry(const Context& within);
void forgetEntry(const Context& within);  // nothing of it is left to be saved

// For content above a form that belongs to none: what is typed there isn't noted.
View outsideForms(View child);
