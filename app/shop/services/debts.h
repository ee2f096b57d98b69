#pragma once

#include "app/core/paged_list.h"
#include "app/kit/payment_methods.h"
#include "app/records/parties.h"

// The debts of clients, and those of the shop.

struct DebtFilters {
    QString type;  // "creance" or "dette"; both when empty
    EtatDette state = EtatDette::tout;
    bool operator==(const DebtFilters&) const = default;
};

struct DebtsPage : PageModel<DetteModel> {
    SoldesDettes balances;  // of all open debts, whatever the filters
    bool operator==(const DebtsPage&) const = default;
};

extern const PagedList<DebtsPage, DebtFilters> debtsListProvider;

// The debts whose party or notes hold the text.
QStringList searchedTextsOf(const DetteModel& debt);

// --- what the debts screen shows; it is found again as it was left
extern const Provider<DebtFilters> debtFiltersProvider;
extern const Provider<QString> debtSearchProvider;
extern const Loader<SoldesDettes> debtBalancesProvider;

// A debt with its payments, by its id. The debt itself comes only from services that send it along.
struct DebtFile {
    std::optional<DetteModel> debt;
    std::vector<DebtPaymentLine> payments;
    bool operator==(const DebtFile&) const = default;
};
extern const Loader<DebtFile, qint64> debtFileProvider;

// For what opens a debt from a list: its file may be from before that, and the list a moment behind what comes.
void readDebtAgain(const Providers& providers, const DetteModel& shown);
DetteModel latestDebt(const Loaded<DebtFile>& file, const DetteModel& shown);

// The client's debt from a sale: read anew.
Task<std::optional<DetteModel>> findReceivableOf(Providers providers, VenteModel sale);

// --- changes; whatever shows debts, payments or sales then reloads by itself

struct NewDebt {
    bool isReceivable = true;
    qint64 amount = 0;
    std::optional<qint64> clientId;
    QString party;  // its name, when it is no client
    QDate date;
    std::optional<QDate> dueDate;
    QString notes;
    std::optional<DateTime> begun;  // when the form was opened
};
Task<DetteModel> createDebt(Providers providers, NewDebt debt);
Task<void> prepareDebt(Providers providers, NewDebt debt);  // see prepareRecord
Task<void> cancelDebt(Providers providers, DetteModel debt);
Task<void> setDebtDueDate(Providers providers, DetteModel debt, std::optional<QDate> date);

// Refused when the debt is no longer as it is shown: somebody else has changed it.
Task<void> settleDebt(Providers providers, DetteModel shown, SettlementRequest payment);
