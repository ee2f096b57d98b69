#pragma once

#include "app/kit/payment_methods.h"
#include "app/records/parties.h"
#include "app/shop/services/basket_lines.h"

// A sale as it is typed: what belongs to it, what it comes to, what is still wrong with it, and what is sent. None of
// it needs a screen.

struct SaleDraft {
    BasketLines lines;
    std::optional<TradeInDeal> deal;  // the client then pays its complement, and the lines need no price
    std::optional<ClientModel> client;
    QString discount, amountPaid;  // as typed; nothing paid means all that is due. An exchange has no discount
    bool isDiscountInPercent = true, hasTax = false;
    std::optional<ModePaiement> method = ModePaiement::especes;  // none while nobody knows how a corrected one was paid
    std::optional<VenteModel> corrected = {};                    // the sale that this one replaces
    bool isPaymentTyped = false;

    bool operator==(const SaleDraft&) const = default;
};
SaleDraft correctionOf(const VenteModel& sale);

void removeTradeIn(SaleDraft& draft, quint64 key);

// The client's payment is agreed on for these goods. For others it has to be asked for again.
void agreeOn(SaleDraft& draft, TradeInDeal deal);
bool isExchangeOpen(const SaleDraft& draft);

// A corrected sale doesn't name the phones of its exchange: one that nothing tells from them is taken for one of them.
bool isNew(const TradeInPhone& phone, const SaleDraft& draft);
bool isPhoneGivenBack(const SaleDraft& draft);  // that of the corrected sale: it is still in stock

// Names the phones traded in, for the colleague who enters them into stock. The client's papers show it as well.
std::optional<QString> noteOfExchange(const SaleDraft& draft);

// When a correction changes the price, the amount that the client has paid stays the same, unless it is typed anew.
void keepPayment(SaleDraft& draft);

struct SaleTotals {
    qint64 subtotal = 0, discount = 0;
    double taxRate = 0;  // in percent

    qint64 net() const;
    qint64 tax() const;
    qint64 total() const { return net() + tax(); }
    bool discountExceedsSubtotal() const { return subtotal < discount; }
    bool operator==(const SaleTotals&) const = default;
};
SaleTotals saleFormTotals(const SaleDraft& draft);
qint64 amountDueNow(const SaleDraft& draft);
qint64 amountGivenBack(const SaleDraft& draft);  // by a correction: what had been paid beyond what is due
std::vector<TradeInPhone> tradeInsWithValues(const SaleDraft& draft);  // what each phone covers of the total

// A single line without a price costs what was paid and the others don't account for.
void inferMissingPrice(SaleDraft& draft);

// The refusal, in words for the user; empty when nothing is wrong.
QString checkoutRefusal(const SaleDraft& draft);  // before the client is asked for the money
QString saleRefusal(const SaleDraft& draft);      // before it is sent
QString paymentRefusal(const SaleDraft& draft);   // of the amount that was paid before the correction
extern const QString debtNeedsClient;             // the refusal that choosing a client mends

SaleRequest saleRequest(const SaleDraft& draft);  // of one that isn't refused
