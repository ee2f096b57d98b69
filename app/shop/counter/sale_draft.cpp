/*
 * Holds the sums and rules of a sale while it is typed, up to the request that is sent. Totals are
 * computed from the draft at each call. An agreed deal changes the rest: its complement replaces
 * the basket's total as the amount due, and the discount no longer counts. The refusal functions
 * give a text for the user, or an empty one if nothing is wrong, and must be asked before
 * saleRequest, which puts defaults where the draft has no usable value. A draft that corrects an
 * earlier sale keeps that sale, and the rules on payment and exchange compare with it.
 */
#include "app/shop/counter/sale_draft.h"

#include <cmath>

#include "app/kit/device_number.h"
#include "app/kit/input_filters.h"

const QString debtNeedsClient = "Ce client vous devra de l’argent : choisissez-le pour pouvoir le relancer.";

// --- What belongs to it

namespace {

// A deal without phones isn't an exchange yet. Correcting a sale that had one starts like this:
// the amount is known, but the phone has to be named again.
bool isExchange(const SaleDraft& draft) { return draft.deal && !draft.deal->phones.empty(); }

// Numbers and warranties change nothing about an exchange.
BasketLines pricedGoods(const BasketLines& lines) {
    BasketLines goods;
    for (const BasketLine& line : lines)
        goods.push_back({.product = line.product, .quantity = line.quantity, .unitPrice = line.unitPrice});
    return goods;
}

// The draft keeps amounts as text, so typedNumber must be able to read back what this writes.
QString textOf(qint64 amount) { return groupDigitsWithDots(QString::number(amount)); }

}  // namespace

SaleDraft correctionOf(const VenteModel& sale) {
    SaleDraft draft{.lines = linesOf(sale),
                    .discount = sale.remise > 0 ? textOf(sale.remise) : "",
                    .isDiscountInPercent = sale.remise<1, .hasTax = sale.tauxTva.value_or(0)> 0,
                    .corrected = sale};
    if (const auto& buyer = sale.client)
        draft.client = ClientModel{.id = buyer->id, .nom = buyer->nom, .telephone = buyer->telephone};
    // The method has to be chosen again, since saleRefusal accepts no payment without one.
    if (sale.montantPaye > 0) draft.method.reset();
    // What was paid and what is still owed make up the money part of the old exchange. The lines
    // must be in the draft by now, because agreeOn notes their prices.
    if (sale.exchanged() > 0) agreeOn(draft, {{}, sale.montantPaye + sale.amountDue()});
    // Comes last, since it compares the old payment with the amount due, which depends on the
    // deal.
    keepPayment(draft);
    return draft;
}

void removeTradeIn(SaleDraft& draft, quint64 key) {
    // The draft must have a deal. When its last phone goes, the deal goes too, and the basket's
    // total and discount count again.
    std::erase_if(draft.deal->phones, [key](const TradeInPhone& phone) { return phone.key == key; });
    if (draft.deal->phones.empty()) draft.deal.reset();
}

void agreeOn(SaleDraft& draft, TradeInDeal deal) {
    draft.deal = std::move(deal);
    // Remembers the goods that the deal was made for, in place of those it came with.
    // isExchangeOpen compares them with the basket later.
    draft.deal->goods = pricedGoods(draft.lines);
}

// True once a product, a quantity or a price differs from what was agreed, so the deal has to be
// settled again.
bool isExchangeOpen(const SaleDraft& draft) { return draft.deal && draft.deal->goods != pricedGoods(draft.lines); }

std::optional<QString> noteOfExchange(const SaleDraft& draft) {
    if (!isExchange(draft)) return std::nullopt;
    QStringList phones;
    for (const TradeInPhone& phone : draft.deal->phones)
        phones += formatProductLabel(phone.product) + (phone.imei ? ", IMEI " + *phone.imei : "");
    return "Repris en échange : " + phones.join(" ; ") + ".";
}

static bool hadExchange(const SaleDraft& draft) { return draft.corrected && draft.corrected->exchanged() > 0; }

bool isNew(const TradeInPhone& phone, const SaleDraft& draft) {
    // When the corrected sale had no exchange, each phone in the draft is new.
    if (!hadExchange(draft)) return true;
    const QString notes = draft.corrected->notes.value_or(QString{});  // name it until a colleague enters it into stock
    // A phone without an IMEI can't be told from the one taken back before, so it doesn't count as
    // new.
    return !phone.isInStock && phone.imei && !notes.contains(*phone.imei);
}

bool isPhoneGivenBack(const SaleDraft& draft) {
    const auto isOther = [&draft](const TradeInPhone& phone) { return isNew(phone, draft); };
    // True when none of the phones in the draft can be the old one. all_of holds for an empty
    // list, so a deal whose phone hasn't been named again counts here too.
    return hadExchange(draft) && (!draft.deal || std::ranges::all_of(draft.deal->phones, isOther));
}

void keepPayment(SaleDraft& draft) {
    if (!draft.corrected || draft.isPaymentTyped) return;
    const qint64 paid = draft.corrected->montantPaye;
    // An empty text stands for the whole amount due. With 50000 paid before and 80000 due now, the
    // field gets 50000; with 100000 paid it stays empty, and amountGivenBack gives the other
    // 20000.
    draft.amountPaid = paid < amountDueNow(draft) ? textOf(paid) : QString{};
}

// --- What it comes to

namespace {

constexpr double vat = 18;

// Rounds to the nearest unit: 15 percent of 333 is 49.95 and gives 50.
qint64 percentOf(qint64 amount, double percent) { return std::llround(double(amount) * percent / 100); }

qint64 subtotalOf(const BasketLines& lines) {
    qint64 subtotal = 0;
    for (const BasketLine& line : lines) subtotal += line.quantity * line.unitPrice;
    return subtotal;
}

qint64 discountOn(qint64 subtotal, const SaleDraft& draft) {
    // An amount that is typed by mistake as a percentage is refused, since it exceeds the basket. The limit only keeps
    // it from overflowing.
    constexpr double mostPercent = 1000;
    // In a basket of 200000, 5000 typed as a percentage counts as 1000 percent and gives 2000000,
    // far above the basket.
    if (draft.isDiscountInPercent) return percentOf(subtotal, std::min(typedPercent(draft.discount), mostPercent));
    constexpr qint64 moreThanAnyBasket = 1'000'000'000'000;  // a discount that is too long to be read isn't none
    return draft.discount.trimmed().isEmpty() ? 0 : typedNumber(draft.discount).value_or(moreThanAnyBasket);
}

// Without a typed amount the client pays all that is due. A text that is no amount gives nothing.
std::optional<qint64> amountPaid(const SaleDraft& draft) {
    return draft.amountPaid.trimmed().isEmpty() ? amountDueNow(draft) : typedNumber(draft.amountPaid);
}

}  // namespace

// Keeps the result between nothing and the subtotal: 100 less a discount of 150 gives 0. The inner
// max keeps the upper limit from falling below the lower one, which clamp doesn't allow.
qint64 SaleTotals::net() const { return std::clamp<qint64>(subtotal - discount, 0, std::max<qint64>(subtotal, 0)); }

// Taken on what remains after the discount: 18 percent of 90000 is 16200.
qint64 SaleTotals::tax() const { return taxRate > 0 ? percentOf(net(), taxRate) : 0; }

SaleTotals saleFormTotals(const SaleDraft& draft) {
    const qint64 subtotal = subtotalOf(draft.lines);
    return {subtotal, draft.deal ? 0 : discountOn(subtotal, draft), draft.hasTax ? vat : 0};
}

qint64 amountDueNow(const SaleDraft& draft) {
    return draft.deal ? draft.deal->complement : saleFormTotals(draft).total();
}

qint64 amountGivenBack(const SaleDraft& draft) {
    // If 200000 was paid for the old sale and the new one comes to 150000, the client gets 50000
    // back.
    return std::max<qint64>((draft.corrected ? draft.corrected->montantPaye : 0) - amountDueNow(draft), 0);
}

std::vector<TradeInPhone> tradeInsWithValues(const SaleDraft& draft) {
    if (!isExchange(draft)) return {};
    std::vector<TradeInPhone> phones = draft.deal->phones;
    const qint64 total = saleFormTotals(draft).total(), count = std::ssize(phones);
    // The phones cover what the money doesn't. With a total of 200001 and a complement of 50000,
    // that is 150001: two phones get 75000 each, and the first takes the odd 1, so the values add
    // up exactly. A complement above the total leaves them at 0.
    const qint64 covered = std::clamp<qint64>(total - draft.deal->complement, 0, total);
    for (TradeInPhone& phone : phones) phone.value = covered / count;
    phones.front().value += covered % count;
    return phones;
}

void inferMissingPrice(SaleDraft& draft) {
    const auto isUnpriced = [](const BasketLine& line) { return line.unitPrice < 1; };
    const std::optional<qint64> paid = typedNumber(draft.amountPaid);
    // The price can be worked out when exactly one is missing and nothing but prices makes up the
    // total, so a deal, a discount or tax rules it out.
    if (draft.deal || !draft.discount.trimmed().isEmpty() || draft.hasTax || !paid ||
        std::ranges::count_if(draft.lines, isUnpriced) != 1)
        return;
    BasketLine& line = *std::ranges::find_if(draft.lines, isUnpriced);
    const qint64 rest = *paid - subtotalOf(draft.lines);
    // With 150000 paid and other lines of 100000, the missing price is 50000. For more than one
    // unit the rest might not divide evenly, so it is left to the user.
    if (line.quantity == 1 && rest > 0) line.unitPrice = rest;
}

// --- What is wrong with it

namespace {

QString refusalOf(const BasketLine& line, bool isExchange) {
    const QString label = formatProductLabel(line.product) + " : ";
    if (line.quantity < 1) return "Chaque ligne doit porter au moins une unité.";
    if (line.offStock && line.purchaseUnitPrice.value_or(0) < 1)
        return label + "indiquez le prix payé à l’autre vendeur.";
    // In an exchange the price per line isn't needed, since the complement says what is paid.
    if (!isExchange && line.unitPrice < 1) return label + "indiquez le prix de vente.";
    // The count must match exactly, so a number too many is refused like one too few, unless the
    // numbers are waived for this line.
    if (line.product.suiviImei && !line.imeiWaived && line.imeis.size() != line.quantity)
        return label + QString{"il faut %1 numéro(s) IMEI, %2 scanné(s)."}.arg(line.quantity).arg(line.imeis.size());
    for (const QString& number : line.imeis) {
        const bool isMisreadImei = number.size() == 15 && !isValidImei(number);  // no serial number has 15 characters
        if (isMisreadImei || !validateImeiOrSerial(number).isEmpty())
            return "Le numéro IMEI " + number + " est incomplet ou mal lu.";
    }
    return {};
}

QString goodsRefusal(const SaleDraft& draft) {
    // Collected over all lines, so a number that appears in two different lines is found as well.
    QStringList numbers;
    for (const BasketLine& line : draft.lines) {
        if (const QString refusal = refusalOf(line, isExchange(draft)); !refusal.isEmpty()) return refusal;
        for (const QString& number : line.imeis) {
            if (numbers.contains(number)) return "L’IMEI " + number + " est deux fois dans la vente.";
            numbers += number;
        }
    }
    return saleFormTotals(draft).discountExceedsSubtotal() ? "La remise dépasse le montant du panier." : "";
}

// And nobody is named who does.
bool owesMore(const SaleDraft& draft) { return !draft.client && amountPaid(draft) < amountDueNow(draft); }

// The amount was carried over by keepPayment and not typed by the user.
bool isPaidBefore(const SaleDraft& draft) { return draft.corrected && !draft.isPaymentTyped; }

}  // namespace

QString checkoutRefusal(const SaleDraft& draft) {
    const auto firstWhere = [&draft](auto isWrong) { return std::ranges::find_if(draft.lines, isWrong); };
    const auto unpriced = firstWhere([](const BasketLine& line) { return line.unitPrice < 1; });
    // Looks through the whole basket for missing prices and then for missing numbers, before
    // goodsRefusal goes line by line. Goods from outside the stock are left to goodsRefusal.
    if (!isExchange(draft) && unpriced != draft.lines.end())
        return formatProductLabel(unpriced->product) + " : indiquez le prix de vente.";
    const auto unnamed = firstWhere([](const BasketLine& line) {
        return line.product.suiviImei && !line.offStock && line.imeis.size() < line.quantity;
    });
    if (unnamed != draft.lines.end())
        return formatProductLabel(unnamed->product) + " : scannez ou tapez l’IMEI de chaque téléphone.";
    return goodsRefusal(draft);
}

QString saleRefusal(const SaleDraft& draft) {
    if (draft.lines.empty()) return "Ajoutez au moins un appareil à la vente.";
    if (const QString refusal = goodsRefusal(draft); !refusal.isEmpty()) return refusal;
    if (draft.deal && !isExchange(draft)) return "Indiquez de nouveau le téléphone repris, ou retirez l’échange.";
    // Empty when the text is no amount. It has to be refused before the comparisons below, which
    // read the number.
    const std::optional<qint64> paid = amountPaid(draft);
    if (!paid) return "Le montant payé doit être un montant valide.";
    if (*paid > amountDueNow(draft))
        return isExchange(draft) ? "Le montant payé dépasse le complément à payer."
                                 : "Le montant payé dépasse le total de la vente.";
    if (*paid > 0 && !draft.method) return "Choisissez le mode de paiement du client.";
    // A debt needs a client. When the amount was carried over from the corrected sale, this stays
    // silent and paymentRefusal speaks instead, so a caller has to ask both.
    return owesMore(draft) && !isPaidBefore(draft) ? debtNeedsClient : QString{};
}

QString paymentRefusal(const SaleDraft& draft) {
    if (!owesMore(draft) || !isPaidBefore(draft)) return {};
    return "Payé avant la correction. Tapez ce qui est payé en tout, ou choisissez le client s’il doit le reste.";
}

// --- What is sent

static SaleRequestLine requestOf(const BasketLine& line, bool isExchange) {
    SaleRequestLine sent{.produitId = line.product.id, .quantite = line.quantity, .imeis = line.imeis};
    // Left out in an exchange, where the complement is sent for the sale as a whole.
    if (!isExchange) sent.prixVenteUnitaire = line.unitPrice;
    if (line.offStock) {
        sent.horsStock = true;
        sent.prixAchatUnitaire = line.purchaseUnitPrice;
        sent.fournisseurNom = line.supplierName.value_or(QString{}).trimmed();
    }
    if (line.warranty) {
        sent.garantieType = "hors_ecran";
        sent.garantieJours = line.warranty->days;
    }
    return sent;
}

SaleRequest saleRequest(const SaleDraft& draft) {
    const SaleTotals totals = saleFormTotals(draft);
    // The defaults are for a draft that has passed saleRefusal: no method then means that nothing
    // is paid. An unreadable amount would go out as 0.
    SaleRequest request{.montantPaye = amountPaid(draft).value_or(0),
                        .modePaiement = codeOf(draft.method.value_or(ModePaiement::especes))};
    if (draft.client) request.clientId = draft.client->id;
    for (const BasketLine& line : draft.lines) request.lignes.push_back(requestOf(line, isExchange(draft)));
    if (isExchange(draft)) {
        request.complementEchange = draft.deal->complement;
        for (const TradeInPhone& phone : draft.deal->phones)
            request.echanges.push_back({phone.product.id, phone.imei, phone.condition, phone.defects});
    }
    // Sent as an amount even when it was typed as a percentage: 10 percent on 50000 sends 5000. A
    // deal has set it to 0, so an exchange sends none.
    if (totals.discount > 0) request.remise = totals.discount;
    if (totals.taxRate > 0) request.tauxTva = totals.taxRate;
    return request;
}
