#pragma once

#include "app/core/paged_list.h"
#include "app/kit/payment_methods.h"
#include "app/records/sales.h"

// The shop's purchases. A purchase is noted first. Once it is validated its goods are in stock, and what wasn't paid is
// owed to the supplier.

extern const PagedList<PageModel<AchatModel>, QString>
    purchasesListProvider;                                 // "brouillon", "valide", "annule", or all
extern const Loader<AchatModel, qint64> purchaseProvider;  // one in full, by its id

// The purchases whose number or supplier holds the text.
QStringList searchedTextsOf(const AchatModel& purchase);

// --- what the purchases screen shows; it is found again as it was left
extern const Provider<QString> purchaseStateProvider;
extern const Provider<QString> purchaseSearchProvider;

qint64 amountOwedOn(const AchatModel& purchase);  // only a validated one leaves a debt

// Cancelled ones don't count.
struct PurchaseTotals {
    double bought = 0, count = 0, toValidate = 0, owed = 0;
};
PurchaseTotals totalsOf(const std::vector<AchatModel>& purchases);

// --- changes; whatever shows purchases, stock, debts or payments then reloads by itself. None is made twice, though
// its answer may be lost. They fail with ApiException.

struct NewPurchase {
    struct Line {
        ProduitModel product;
        qint64 quantity = 1, price = 0;  // of one
        double total() const { return double(quantity) * double(price); }
    };
    QString supplier;  // a new name is noted among the suppliers
    std::vector<Line> lines;
    std::optional<DateTime> begun;  // when the form was opened

    double total() const;
};
Task<AchatModel> createPurchase(Providers providers, NewPurchase purchase);

struct ReceivedGoods {
    std::map<qint64, QStringList> numbers;  // of the devices, by line
    std::optional<qint64> paid;
    ModePaiement method = ModePaiement::especes;
};
Task<AchatModel> validatePurchase(Providers providers, qint64 id, ReceivedGoods received);

Task<AchatModel> cancelPurchase(Providers providers, AchatModel shown);
