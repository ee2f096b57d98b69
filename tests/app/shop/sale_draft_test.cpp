/*
 * Checks the arithmetic, the refusals and the request body of a sale draft, with no app or service
 * running. Most cases start from one valid sale of a single phone at 100 000 F and change one
 * thing, so a differing result is due to that change. The tests go from totals and exchanges to
 * the refusals, the JSON that is sent, and the price that can be worked out from the payment.
 */
#include "app/shop/counter/sale_draft.h"

#include <gtest/gtest.h>

namespace {

// The phone is tracked by number and the cable is not, so a line with the phone needs one IMEI per
// unit.
const ProduitModel phone{.id = 7, .nom = "Oriva 12", .suiviImei = true}, cable{.id = 9, .nom = "Câble"};
// Valid with its check digit 8; a refusal case below puts a 9 there.
const QString imei = "490154203237518";

// The quantity keeps its default of 1, which the single number matches.
BasketLine phoneLine() { return {.product = phone, .unitPrice = 100'000, .imeis = {imei}}; }

// A phone at 100 000 F, paid in cash by nobody in particular; `change` makes it another sale.
SaleDraft saleWith(const std::function<void(SaleDraft& sale)>& change) {
    // The amount paid stays blank, which stands for the full price: the request then carries 100
    // 000.
    SaleDraft sale{.lines = {phoneLine()}};
    change(sale);
    return sale;
}

// `complement` is the money paid on top of the phones. They are given without number or value,
// since the values are worked out from the rest.
TradeInDeal exchangeFor(qint64 complement, size_t phones = 1) {
    return {std::vector(phones, TradeInPhone{.product = phone, .imei = "", .condition = "occasion"}), complement};
}

}  // namespace

// Tax is 18 %. 101 becomes 119.18 and so 119, while 25 becomes 29.5 and so 30: a half goes up. A
// discount of 15 % on 10 001 is 1 500.15, taken as 1 500.
TEST(SaleTotals, AreRoundedToWholeFrancs) {
    const struct {
        qint64 price;
        // As typed in the form: a comma marks decimals, a dot groups thousands, and a percent sign
        // may follow.
        const char* discount;
        bool isPercent, hasTax;
        // A discount above the price is reported in full, but the total stops at 0 instead of
        // going negative: 150 000 less 200 000 gives 0, with tax as well.
        qint64 expectedDiscount, total;
    } cases[]{
        {155'000, "10 %", true, false, 15'500, 139'500},
        {155'000, "100", true, false, 155'000, 0},
        {10'001, "15", true, false, 1'500, 8'501},
        {10'000, "7,5", true, false, 750, 9'250},
        {101, "", true, true, 0, 119},
        {25, "", true, true, 0, 30},
        {150'000, "200.000", false, true, 200'000, 0},
    };
    for (const auto& [price, discount, isPercent, hasTax, expectedDiscount, total] : cases) {
        const SaleTotals totals = saleFormTotals({.lines = {{.product = cable, .unitPrice = price}},
                                                  .discount = discount,
                                                  .isDiscountInPercent = isPercent,
                                                  .hasTax = hasTax});
        EXPECT_EQ(totals.discount, expectedDiscount) << price;
        EXPECT_EQ(totals.total(), total) << price;
    }
}

// At 100 000 with 30 000 paid in money, three phones cover 70 000. A third is 23 333, which leaves
// 1 F over, and the first phone takes it. If the money exceeds the price, the value is 0.
TEST(SaleTotals, ThePhonesOfAnExchangeCoverExactlyTheRest) {
    const auto valuesFor = [](qint64 complement, size_t phones) {
        std::vector<qint64> values;
        for (const TradeInPhone& each :
             tradeInsWithValues(saleWith([&](SaleDraft& sale) { sale.deal = exchangeFor(complement, phones); })))
            values.push_back(each.value);
        return values;
    };
    EXPECT_EQ(valuesFor(30'000, 3), (std::vector<qint64>{23'334, 23'333, 23'333}));
    EXPECT_EQ(valuesFor(120'000, 1), std::vector<qint64>{0});
}

TEST(SaleTotals, MoneyGoesBackOnlyWhereMoreWasPaidThanIsDue) {
    const auto back = [](qint64 price, const char* paid) {
        return amountGivenBack(saleWith([&](SaleDraft& sale) {
            // The sale being corrected had already received 100 000, so that is what the new price
            // is measured against.
            sale.corrected = VenteModel{.montantPaye = 100'000};
            sale.lines[0].unitPrice = price;
            sale.amountPaid = paid;
        }));
    };
    EXPECT_EQ(back(100'000, "60.000"), 0) << "the client owes the rest";
    // Nothing typed, and the price falls to 60 000: 100 000 - 60 000 goes back.
    EXPECT_EQ(back(60'000, ""), 40'000);
}

// An agreement holds for the goods as they were. Quantity, price or a further line reopens it; the
// phone's number does not, and neither does handing back one of the phones traded in.
TEST(SaleExchange, IsOpenAgainOnceTheGoodsAreOthers) {
    const struct {
        const char* what;
        std::function<void(SaleDraft& sale)> change;
        bool isOpen;
    } cases[]{
        {"nothing", [](SaleDraft&) {}, false},
        {"a number", [](SaleDraft& sale) { sale.lines[0].imeis.clear(); }, false},
        {"a quantity", [](SaleDraft& sale) { ++sale.lines[0].quantity; }, true},
        {"a price", [](SaleDraft& sale) { sale.lines[0].unitPrice += 1; }, true},
        {"one more", [](SaleDraft& sale) { sale.lines.push_back({.product = cable}); }, true},
        {"a phone given back", [](SaleDraft& sale) { sale.deal->phones[0].key = 1, removeTradeIn(sale, 1); }, false}};
    for (const auto& [what, change, isOpen] : cases) {
        // The deal is agreed before the change, so there is something to compare with. It has two
        // phones, so that one remains when the other, found by its key, is removed.
        SaleDraft sale = saleWith([](SaleDraft& sale) { agreeOn(sale, exchangeFor(30'000, 2)); });
        change(sale);
        EXPECT_EQ(isExchangeOpen(sale), isOpen) << what;
    }
}

TEST(SaleExchange, ACorrectionAsksOnlyAboutThePhonesThatItChanges) {
    const QString noted = "356938035643809";
    // The 30 000 paid and a rest of 0 mean that phones covered 70 000. The note holds the one
    // number that was put down in words.
    const VenteModel old{
        .totalVente = 100'000, .montantPaye = 30'000, .resteAPayer = 0, .notes = "Repris en échange : IMEI " + noted};
    const struct {
        const char* what;
        TradeInPhone phone;
        bool isNew;
    } cases[]{{"in stock, or sold since", {.imei = imei, .isInStock = true}, false},
              {"noted for a colleague", {.imei = noted}, false},
              {"without a number", {}, false},
              {"another one", {.imei = imei}, true}};
    // The last field is bound as isOther because a binding called isNew would hide the function
    // called below.
    for (const auto& [what, phone, isOther] : cases) {
        const SaleDraft sale = saleWith([&, phone = phone](SaleDraft& sale) {
            sale.corrected = old;
            agreeOn(sale, {{phone}, 30'000});
        });
        EXPECT_EQ(isNew(phone, sale), isOther) << what;
        // There is a single phone in the deal, so the answer for the whole sale must equal the
        // answer for that phone.
        EXPECT_EQ(isPhoneGivenBack(sale), isOther) << what;
    }
}

TEST(SaleRequest, IsRefusedInWordsThatSayWhatToDo) {
    const struct {
        std::function<void(SaleDraft& sale)> change;
        // Empty where the sale is accepted. Several cases sit right at a limit, such as 100.001
        // against 100 000 or 30.001 against a complement of 30 000. A discount of 5.000 is refused
        // because it is read as a percentage by default.
        QString refusal;
    } cases[]{
        {[](SaleDraft&) {}, ""},
        {[](SaleDraft& sale) { sale.lines.clear(); }, "Ajoutez au moins un appareil à la vente."},
        {[](SaleDraft& sale) { sale.lines[0].quantity = 0; }, "Chaque ligne doit porter au moins une unité."},
        {[](SaleDraft& sale) { sale.lines[0].offStock = true; }, "Oriva 12 : indiquez le prix payé à l’autre vendeur."},
        {[](SaleDraft& sale) { sale.lines[0].unitPrice = 0; }, "Oriva 12 : indiquez le prix de vente."},
        {[](SaleDraft& sale) { sale.lines[0].quantity = 2; }, "Oriva 12 : il faut 2 numéro(s) IMEI, 1 scanné(s)."},
        {[](SaleDraft& sale) { sale.lines[0].quantity = 2, sale.lines[0].imeiWaived = true; }, ""},
        {[](SaleDraft& sale) { sale.lines[0].imeis = {"490154203237519"}; },
         "Le numéro IMEI 490154203237519 est incomplet ou mal lu."},
        {[](SaleDraft& sale) { sale.lines[0].imeis = {"49015420323751A"}; },
         "Le numéro IMEI 49015420323751A est incomplet ou mal lu."},
        {[](SaleDraft& sale) { sale.lines[0].imeis = {"F17XK9Q2"}; }, ""},  // a tablet's serial number
        {[](SaleDraft& sale) { sale.discount = "100.001", sale.isDiscountInPercent = false; },
         "La remise dépasse le montant du panier."},
        {[](SaleDraft& sale) { sale.discount = "12.345.678.901.234", sale.isDiscountInPercent = false; },
         "La remise dépasse le montant du panier."},
        {[](SaleDraft& sale) { sale.discount = "5.000"; }, "La remise dépasse le montant du panier."},
        {[](SaleDraft& sale) { sale.amountPaid = "tout"; }, "Le montant payé doit être un montant valide."},
        {[](SaleDraft& sale) { sale.amountPaid = "100.001"; }, "Le montant payé dépasse le total de la vente."},
        {[](SaleDraft& sale) { sale.amountPaid = "50 000 F"; }, debtNeedsClient},
        {[](SaleDraft& sale) { sale.amountPaid = "50.000", sale.client = ClientModel{.id = 1}; }, ""},
        {[](SaleDraft& sale) { sale.deal = exchangeFor(30'000), sale.lines[0].unitPrice = 0; }, ""},
        {[](SaleDraft& sale) { sale.deal = exchangeFor(30'000), sale.amountPaid = "30.001"; },
         "Le montant payé dépasse le complément à payer."},
        {[](SaleDraft& sale) { sale.lines.push_back(sale.lines[0]); },
         "L’IMEI 490154203237518 est deux fois dans la vente."},
    };
    for (const auto& [change, refusal] : cases) EXPECT_EQ(saleRefusal(saleWith(change)), refusal);

    // The check made on the way to the checkout repeats the words about a missing price but has
    // its own for missing numbers, without counting them.
    EXPECT_EQ(checkoutRefusal(saleWith([](SaleDraft& sale) { sale.lines[0].unitPrice = 0; })),
              "Oriva 12 : indiquez le prix de vente.");
    EXPECT_EQ(checkoutRefusal(saleWith([](SaleDraft& sale) { sale.lines[0].imeis = {}; })),
              "Oriva 12 : scannez ou tapez l’IMEI de chaque téléphone.");
}

TEST(SaleRequest, SendsOnlyWhatTheSaleHas) {
    // Compares the exact text, so the order of the fields matters, and a field that the sale does
    // not have must be absent rather than empty or null.
    const auto sent = [](const std::function<void(SaleDraft & sale)>& change) {
        return writeJson(bodyOf(saleRequest(saleWith(change)))).toStdString();
    };
    EXPECT_EQ(sent([](SaleDraft&) {}),
              R"({"lignes":[{"produit_id":7,"quantite":1,"prix_vente_unitaire":100000,"imeis":["490154203237518"]}],)"
              R"("montant_paye":100000,"mode_paiement":"especes"})");
    EXPECT_EQ(
        sent([](SaleDraft& sale) {
            // 2 × 2 000 = 4 000, so the 10 % typed below is sent as a discount of 400 F. The
            // spaces around the supplier's name are trimmed.
            sale.lines = {{.product = cable,
                           .quantity = 2,
                           .unitPrice = 2'000,
                           .offStock = true,
                           .purchaseUnitPrice = 900,
                           .supplierName = " Pape ",
                           .warranty = LineWarranty{"hors_ecran", 30}}};
            // Needed for a valid sale here, as 1 000 is less than the total and the rest becomes
            // this client's debt.
            sale.client = ClientModel{.id = 3};
            sale.discount = "10";
            sale.hasTax = true;
            sale.amountPaid = "1.000";
            sale.method = ModePaiement::orangeMoney;
        }),
        R"({"client_id":3,"lignes":[{"produit_id":9,"quantite":2,"prix_vente_unitaire":2000,"hors_stock":true,)"
        R"("prix_achat_unitaire":900,"fournisseur_nom":"Pape","garantie_type":"hors_ecran","garantie_jours":30}],)"
        R"("montant_paye":1000,"mode_paiement":"orange_money","remise":400,"taux_tva":18.0})");
    // In an exchange neither price nor discount is sent, although both are set. The complement
    // takes their place and is also the amount paid when none is typed.
    EXPECT_EQ(sent([](SaleDraft& sale) { sale.deal = exchangeFor(30'000), sale.discount = "10"; }),
              R"({"lignes":[{"produit_id":7,"quantite":1,"imeis":["490154203237518"]}],)"
              R"("echanges":[{"produit_id":7,"etat":"occasion"}],"complement_echange":30000,)"
              R"("montant_paye":30000,"mode_paiement":"especes"})");
}

TEST(SaleRequest, ASinglePriceFollowsFromWhatWasPaid) {
    const auto inferred = [](const char* paid, const char* discount) {
        // The phone has no price and the cable has one, so there is a single unknown to solve for.
        SaleDraft sale{.lines = {{.product = phone}, {.product = cable, .unitPrice = 20'000}},
                       .discount = discount,
                       .amountPaid = paid};
        inferMissingPrice(sale);
        return sale.lines[0].unitPrice;
    };
    // 120 000 paid less 20 000 for the cable leaves 100 000 for the phone.
    EXPECT_EQ(inferred("120.000", ""), 100'000);
    // With a discount in play no price is inferred, so it stays at 0.
    EXPECT_EQ(inferred("120.000", "5"), 0);
    // The cable uses up the whole payment, and nothing is left to make a price from.
    EXPECT_EQ(inferred("20.000", ""), 0);
}
