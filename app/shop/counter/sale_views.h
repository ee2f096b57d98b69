#pragma once

#include "app/records/sales.h"
#include "engine/views/view.h"

// Recorded sales, as several screens show them.

QString buyerOf(const VenteModel& sale);  // "Client de passage" when nobody is known

struct SaleStatusBadge {
    VenteModel sale;
    View build(Context& context) const;
};

struct SaleRow {
    VenteModel sale;
    bool showsMargin = false;
    bool isInClientFile = false;  // named by its number, not by its client
    std::function<void()> onTap = {};
    View build(Context& context) const;
};

// What was sold and what is left to pay, right after the sale.
enum class SaleResultChoice { voir, nouvelle };
Task<std::optional<SaleResultChoice>> openSaleResult(
    Context from, VenteModel sale, std::function<void(const QString& code)> onScan);  // for the next sale

// The type code of the document to make: "recu", "facture" or "proforma".
Task<std::optional<QString>> openDocumentChoice(Context from, VenteModel sale);
