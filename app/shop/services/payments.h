#pragma once

#include "app/core/paged_list.h"
#include "app/records/parties.h"
#include "app/records/payment_methods.h"

// Money that came in and went out.

extern const PagedList<PageModel<PaiementModel>, QString> paymentsListProvider;  // "entrant", "sortant", or both

// Collects what a client still owes on a sale. Refused when the sale is no longer as it is shown.
Task<void> collectOnSale(Providers providers, VenteModel shown, SettlementRequest payment);

Task<void> cancelPayment(Providers providers, PaiementModel payment);
