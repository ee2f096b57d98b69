#pragma once

#include "app/records/parties.h"
#include "engine/views/view.h"

// "/clients": the shop's client book.
struct ClientsScreen {
    View build(Context& context) const;
};

// "/dettes": who owes the shop, whom it owes, and what to do about it.
struct DebtsScreen {
    View build(Context& context) const;
};

// "/achats": what the shop bought, from whom, and what is still to be paid.
struct PurchasesScreen {
    View build(Context& context) const;
};

// "/fournisseurs": the shop's suppliers.
struct SupplierListScreen {
    View build(Context& context) const;
};

// "/dettes/nouvelle": a sum that somebody owes, noted by hand. The page closes with true once it is saved.
struct NewDebtForm {
    std::optional<ClientModel> client = {};  // who owes it, when that is known already
    class State;
    static OpenedPart open();
};
