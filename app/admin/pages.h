#pragma once

#include "engine/views/view.h"

// The administrators' screens.

// How the service is doing, on the administrators' dashboard.
struct ConsoleHome {
    class State;
    static OpenedPart open();
};

// "/admin/comptes": everybody who has an account.
struct AdminAccountsScreen {
    View build(Context& context) const;
};

// "/admin/usage": what the program is used for.
struct AdminUsageScreen {
    View build(Context& context) const;
};

// "/admin/astuces": the tips that the dashboards show.
struct AdminTipsScreen {
    View build(Context& context) const;
};

// Each shop owner's account: what it has sold, earned and hold in stock.
Task<void> openSellers(Context from);

// The shops whose documents have a look of their own.
Task<void> openInvoiceTemplates(Context from);

// One account: who it is, what they do, and what the support can do for them.
void openAccount(const Context& from, qint64 id);

// Messages arrive in the conversation that each seller has with the support.
Task<void> writeToAllSellers(Context from);
Task<void> writeToAccount(Context from, qint64 id, QString name);
