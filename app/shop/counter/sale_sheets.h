#pragma once

#include "app/records/sales.h"
#include "engine/views/view.h"

// The result of a sale: what was sold and what is left to pay.
enum class SaleResultChoice { voir, nouvelle };
Task<std::optional<SaleResultChoice>> openSaleResult(
    Context from, VenteModel sale, std::function<void(const QString& code)> onScan);  // for the next sale

// The type code of the document to make: "recu", "facture" or "proforma".
Task<std::optional<QString>> openDocumentChoice(Context from, VenteModel sale);
