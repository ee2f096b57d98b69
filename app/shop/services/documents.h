#pragma once

#include "app/core/paged_list.h"
#include "app/records/documents.h"
#include "app/records/sales.h"

// Receipts, invoices and proformas. The service makes them; here they are listed, read and deleted, never changed.

struct InvoiceFilters {
    QString type;    // "facture", "recu" or "proforma"; all of them when empty
    QString search;  // the service looks for it
    bool operator==(const InvoiceFilters&) const = default;
};

extern const PagedList<PageModel<FactureModel>, InvoiceFilters> invoiceListProvider;
extern const Provider<InvoiceFilters> invoiceFiltersProvider;  // of the screen, which is found again as it was left
extern const Loader<FactureModel, qint64> invoiceByIdProvider;

struct InvoiceTotals {
    double issued = 0, count = 0;  // cancelled ones, too
    double remaining = 0;          // on their sales, each of which may have several papers
};
InvoiceTotals invoiceTotals(const std::vector<FactureModel>& invoices);

// Makes a "recu", a "facture" or a "proforma". All fail with ApiException.
Task<FactureModel> documentFromSale(Providers providers, VenteModel sale, QString type);
Task<void> deleteInvoice(Providers providers, qint64 id);
Task<QByteArray> fetchInvoicePdf(Providers providers, qint64 id);
Task<QByteArray> fetchSamplePdf(Providers providers);  // a sample in the shop's template
