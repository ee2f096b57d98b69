#pragma once

#include "app/core/paged_list.h"
#include "app/kit/payment_methods.h"
#include "app/records/parties.h"

// Money that came in and went out.

extern const PagedList<PageModel<PaiementModel>, QString> paymentsListProvider;  // "entrant", "sortant", or both

// --- what the journal shows; it is found again as it was left
extern const Provider<QString> journalDirectionProvider, journalSearchProvider;

struct JournalTotals {
    double incoming = 0, outgoing = 0;  // any sum fits, however absurd its amounts
};
JournalTotals journalTotals(const std::vector<PaiementModel>& payments);  // without those cancelled

QString paymentOriginLabel(const PaiementModel& payment);      // Créance
QString paymentOriginReference(const PaiementModel& payment);  // Vente #12

// --- changes; whatever shows payments, debts, sales or purchases then reloads by itself

// Money that belongs to no sale, purchase or debt.
struct FreePayment {
    bool isIncoming = true;
    qint64 amount = 0;
    ModePaiement method = ModePaiement::especes;
    std::optional<qint64> clientId;
    QString reference, notes;
    std::optional<DateTime> begun;  // when the form was opened
};
Task<PaiementModel> recordFreePayment(Providers providers, FreePayment payment);
Task<void> prepareFreePayment(Providers providers, FreePayment payment);  // see prepareRecord

// Collects what a client still owes on a sale, and gives the sale as it is then. Refused when it is no longer as shown.
Task<VenteModel> collectOnSale(Providers providers, VenteModel shown, SettlementRequest payment);

// The payment made at the sale itself; nothing when the journal doesn't tell.
Task<std::optional<PaiementModel>> paymentAtSale(Providers providers, VenteModel sale);

Task<void> cancelPayment(Providers providers, PaiementModel payment);

// What is told to somebody who knows of other payments than there are: "Un règlement vient d’être enregistré : …"
QString tellPayment(qint64 known, qint64 paid, qint64 rest);
