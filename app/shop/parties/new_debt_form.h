#pragma once

#include "app/records/parties.h"
#include "engine/views/view.h"

// "/dettes/nouvelle": a sum that somebody owes, noted by hand. The page closes with true once it is saved.
struct NewDebtForm {
    std::optional<ClientModel> client = {};  // who owes it, when that is known already
    class State;
    static OpenedPart open();
};
