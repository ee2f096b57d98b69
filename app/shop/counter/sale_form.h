#pragma once

#include "app/records/parties.h"
#include "engine/views/view.h"

class SaleFormState;

// A sale typed in full, or the correction of one.
struct SaleFormStart {
    std::optional<ClientModel> client = {};
    std::vector<BasketLine> lines = {};
    std::optional<VenteModel> corrected = {};  // read in full
    QString number = {};                       // of a first device, with its price
    std::optional<qint64> unitPrice = {};
};
Task<std::optional<VenteModel>> openSaleForm(Context from, SaleFormStart start = {});  // gives the recorded sale

View saleFormPage(SaleFormState& sale);  // with everything that belongs to it
