#pragma once

#include "app/records/parties.h"
#include "engine/tasks.h"

class Context;

Task<void> openNewSale(Context from);  // at the counter for who works there, else in the form

// One sale: what was sold, what is still to collect, its papers, and how it is corrected or cancelled.
Task<void> openSaleDetail(Context from, qint64 id);

// A sale typed in full, or the correction of one. Gives the recorded sale.
struct SaleFormStart {
    std::optional<ClientModel> client = {};
    std::vector<BasketLine> lines = {};
    std::optional<VenteModel> corrected = {};  // read in full
    QString number = {};                       // of a first device, with its price
    std::optional<qint64> unitPrice = {};
};
Task<std::optional<VenteModel>> openSaleForm(Context from, SaleFormStart start = {});
