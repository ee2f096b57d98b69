#pragma once

#include "engine/views/view.h"

// "/factures": the shop's receipts, invoices and proformas.
struct InvoiceListScreen {
    View build(Context& context) const;
};
