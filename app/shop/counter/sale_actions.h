#pragma once

#include "app/records/sales.h"
#include "engine/views/view.h"

// The actions on sales, from any screen that shows them. Each asks the user first, and tells how it ended.

Task<void> collectSalePayment(Context from, VenteModel sale);
Task<void> issueDocument(Context from, VenteModel sale, QString type);  // "recu", "facture" or "proforma"; and opens it
Task<void> confirmCancelSale(Context from, VenteModel sale);

// Gives the sale that replaces it.
Task<std::optional<VenteModel>> openSaleCorrection(Context from, VenteModel sale);

// The action under way for a sale; no other begins meanwhile.
enum class SaleWork { None, Document, Cancellation };
SaleWork workOn(Context& context, const VenteModel& sale);
