#pragma once

#include "engine/views/view.h"

// "/factures/7": one receipt, invoice or proforma, to be shared, printed or deleted.
struct InvoiceDetailScreen {
    qint64 id;
    class State;
    static OpenedPart open();
};

// "/factures": the shop's receipts, invoices and proformas.
struct InvoiceListScreen {
    View build(Context& context) const;
};
