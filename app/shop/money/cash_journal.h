#pragma once

#include "engine/views/view.h"

// "/paiements": every sum that came in or went out.
struct CashJournalScreen {
    View build(Context& context) const;
};
