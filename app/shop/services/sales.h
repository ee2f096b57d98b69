#pragma once

#include "app/core/paged_list.h"
#include "app/records/sales.h"

// The shop's sales.

struct SalesFilters {
    PeriodeVentes period = PeriodeVentes::tout;
    QString search;  // a sale's number or its client, looked for by the service
    bool operator==(const SalesFilters&) const = default;
};
extern const PagedList<PageModel<VenteModel>, SalesFilters> salesListProvider;
extern const Provider<SalesFilters> salesFiltersProvider;  // what the sales screen shows

// Of the sales that are there; cancelled ones don't count.
struct SalesPageTotals {
    double sold = 0, count = 0, toCollect = 0, margin = 0;
    bool operator==(const SalesPageTotals&) const = default;
};
SalesPageTotals totalsOf(const std::vector<VenteModel>& sales);

extern const Loader<VenteModel, qint64> saleDetailProvider;  // one sale in full, by its id

Task<std::optional<VenteModel>> standingSale(Providers providers, qint64 id);  // now; none once it is cancelled

// --- changes; whatever shows sales, stock, debts or payments then reloads by itself

struct NewSale {
    SaleRequest request;
    std::optional<VenteModel> corrected;  // the sale that it replaces, under a new number
    std::optional<DateTime> begun;        // when the form was opened
};
// Never recorded twice: a sale whose answer was lost is looked for first. Fails with ApiException.
Task<VenteModel> recordSale(Providers providers, NewSale sale);

// To be started when the client is asked for the money: the sale then goes out at once.
Task<void> prepareSale(Providers providers);

Task<VenteModel> cancelSale(Providers providers, VenteModel sale);  // its devices come back into stock
