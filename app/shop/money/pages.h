#pragma once

#include "engine/views/view.h"

// "/budget": where the shop's money is.
struct BudgetScreen {
    class State;
    static OpenedPart open();
};

// "/paiements": every sum that came in or went out.
struct CashJournalScreen {
    View build(Context& context) const;
};
