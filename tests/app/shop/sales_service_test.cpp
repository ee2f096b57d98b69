/*
 * Calls the services for sales, debts, payments and stock directly and compares their results with
 * the records of the test's server. Much of it is about lost answers: with cutAnswer the server
 * does the work but its reply goes missing, so the counts of sales, payments and devices tell
 * whether the service found out what had been done or did it twice. With dropConnection nothing is
 * done, and that must be reported as a failure. The number of requests is checked as well where
 * looking things up could get expensive.
 */
#include <gmock/gmock.h>

#include "app/kit/text_format.h"
#include "app/shop/services/debts.h"
#include "app/shop/services/payments.h"
#include "app/shop/services/sales.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_movements.h"
#include "tests/app/core/core_fixture.h"
#include "tests/service/world.h"

using namespace testing;

namespace {

struct SalesServiceTest : CoreTest {
    SalesServiceTest() { signIn(); }

    server::Shop& shop() { return service.world().shops.front(); }

    // A device that can be sold now.
    server::Device& device() {
        // Searches anew at each call, so once a phone is sold the next call gives another. A test
        // that needs the same phone again must keep a copy or its id. The shop has to hold at
        // least one that fits.
        return *std::ranges::find_if(shop().devices, [](const server::Device& device) {
            return device.state == "en_stock" && !device.imei.isEmpty();
        });
    }
    // Paid in full at the phone's own price, so no rest and no debt arise unless a test lowers
    // montantPaye.
    static SaleRequest saleOf(const server::Device& device) {
        return {.lignes = {{.produitId = device.product, .prixVenteUnitaire = device.price, .imeis = {device.imei}}},
                .montantPaye = device.price,
                .modePaiement = "especes"};
    }
    // Cables have no numbers and are sold by quantity, so two such sales look alike. Paid in full:
    // 3 cables come to 6 000.
    SaleRequest saleOfCables(int count) {
        const auto cable = std::ranges::find(shop().products, QString{"Câble USB-C 1 m"}, &server::Product::name);
        return {.lignes = {{.produitId = cable->id, .quantite = count, .prixVenteUnitaire = 2'000}},
                .montantPaye = count * 2'000,
                .modePaiement = "wave"};
    }

    VenteModel record(const SaleRequest& request) { return resultOf(recordSale(providers, {.request = request})); }
    VenteModel sale(qint64 id) { return resultOf(providers.load(saleDetailProvider, id)); }
    size_t saleCount() { return shop().sales.size(); }
};

// A sale whose answer was lost is looked for a while.
struct LostSalesTest : SalesServiceTest {
    // Moves the clock on by 15 s while the sale is under way, so its waits between searches take
    // no real time. The task is handed back so that the caller can ask for either its result or
    // its failure.
    Task<VenteModel> recorded(NewSale sale) {
        Task<VenteModel> recorded = recordSale(providers, std::move(sale));
        pass(clock, 15s);
        return recorded;
    }
    // Hides the record of the base class, so that sales in these tests go past the clock as well.
    VenteModel record(const SaleRequest& request) { return resultOf(recorded({request})); }

    ManualClock clock{now()};
};

}  // namespace

TEST_F(SalesServiceTest, TheListIsAskedForByItsFilters) {
    const ManualClock clock{DateTime::local(2026, 3, 1, 9, 30)};  // a Sunday
    // Sunday 1 March puts the starts of the periods to the test: day and month both begin on that
    // day, but the week begins on Monday 23 February, six days back and in another month. A blank
    // search sends no q, and " Awa " is sent trimmed.
    const std::pair<SalesFilters, Json> cases[]{
        {{}, {{"page", "1"}}},
        {{PeriodeVentes::aujourdhui}, {{"page", "1"}, {"du", "2026-03-01"}}},
        {{PeriodeVentes::semaine, "  "}, {{"page", "1"}, {"du", "2026-02-23"}}},
        {{PeriodeVentes::mois, " Awa "}, {{"page", "1"}, {"du", "2026-03-01"}, {"q", "Awa"}}},
    };
    for (const auto& [filters, query] : cases) {
        resultOf(providers.load(salesListProvider, filters));
        EXPECT_EQ(service.lastRequest("GET /ventes").query, query);
    }
    const std::vector<VenteModel> sales{{.statut = "terminee", .totalVente = 500, .marge = -20, .resteAPayer = 100},
                                        {.statut = "annulee", .totalVente = 900, .marge = 90, .resteAPayer = 900}};
    // The cancelled sale adds nothing to the sum, the count, the rest or the margin: 500, 1, 100
    // and -20 are those of the first sale alone.
    EXPECT_EQ(totalsOf(sales), (SalesPageTotals{500, 1, 100, -20}));
    constexpr qint64 absurd = std::numeric_limits<qint64>::max();
    // Twice the greatest qint64 doesn't fit into a qint64, so the sum has to be kept in a type
    // with a greater range.
    EXPECT_GT(totalsOf({{.totalVente = absurd}, {.totalVente = absurd}}).sold, absurd);
}

TEST_F(LostSalesTest, ASaleIsRecordedOnce) {
    const size_t before = saleCount();
    const SaleRequest phone = saleOf(device());
    service.cutAnswer("POST", 1);
    EXPECT_EQ(record(phone).articles[0].imeis, phone.lignes[0].imeis);
    EXPECT_EQ(saleCount(), before + 1);

    // The second pass sells exactly what the first did, so the earlier sale must not be taken for
    // the lost one. The count goes from before + 2 to before + 3.
    for (int i = 0; i < 2; ++i) {
        service.cutAnswer("POST", 1);
        EXPECT_EQ(record(saleOfCables(1)).totalVente, 2'000);
        EXPECT_EQ(saleCount(), before + 2 + i) << "one like it was there before, and is no answer";
    }
    SaleRequest exchange = saleOf(device());
    exchange.lignes[0].prixVenteUnitaire.reset();
    exchange.echanges = {{.produitId = 1, .etat = "occasion"}};
    // The money paid is just what the client adds to the phone given. The rest must come out as 0
    // all the same, and the sale must be found again although its line names no price.
    exchange.complementEchange = exchange.montantPaye = 30'000;
    service.cutAnswer("POST", 1);
    EXPECT_EQ(record(exchange).resteAPayer, 0) << "the phone given covers the rest";
    EXPECT_EQ(saleCount(), before + 4);

    // Here the server records nothing and a page of HTML comes back. The search for the sale finds
    // none, and the failure is told instead of sending the sale a second time.
    service.answerInstead("<html>", "POST", 1);
    EXPECT_TRUE(failureOf(recorded({saleOfCables(1)})).startsWith("La connexion a coupé"));
    EXPECT_EQ(saleCount(), before + 4);
}

TEST_F(SalesServiceTest, APreparedSaleGoesOutAtOnce) {
    const SaleRequest phone = saleOf(device());
    service.holdBack("GET /ventes");
    start(prepareSale(providers));  // still on its way when the sale is sent
    Task<VenteModel> sale = recordSale(providers, {.request = phone});
    service.letGo();
    resultOf(std::move(sale));
    // One request serves both: recordSale waits for the list that prepareSale has already asked
    // for.
    EXPECT_EQ(service.countRequests("GET /ventes"), 1);
    record(saleOf(device()));
    EXPECT_EQ(service.countRequests("GET /ventes"), 2) << "it is good for one sale";
}

// A phone is refused by its number once it is sold, while cables are refused by the quantity left.
TEST_F(SalesServiceTest, WhatWasSoldMeanwhileIsRefused) {
    const SaleRequest phone = saleOf(device());
    record(phone);
    EXPECT_EQ(failureOf(recordSale(providers, {.request = phone})),
              "L’appareil " + phone.lignes[0].imeis[0] + " n’est plus en stock.");
    EXPECT_TRUE(failureOf(recordSale(providers, {.request = saleOfCables(999)})).contains("il n’en reste que"));
}

TEST_F(LostSalesTest, ACorrectedSaleIsReplacedOnce) {
    SaleRequest request = saleOf(device());
    const VenteModel old = record(request);
    const size_t before = saleCount();
    request.remise = 5'000;
    // The payment falls with the discount, so the corrected sale is still paid in full.
    request.montantPaye -= 5'000;
    service.cutAnswer("POST", 1);
    // Passing the old sale along makes this a replacement: one new sale with a number of its own,
    // and the old one cancelled.
    const VenteModel corrected = resultOf(recorded({request, old}));
    EXPECT_NE(corrected.numero, old.numero);
    EXPECT_EQ(corrected.remise, 5'000);
    EXPECT_EQ(saleCount(), before + 1);
    EXPECT_TRUE(sale(old.id).isCancelled());

    service.dropConnection("POST", 2);
    EXPECT_TRUE(failureOf(recorded({request, corrected})).startsWith("La connexion a coupé"));
    EXPECT_FALSE(sale(corrected.id).isCancelled()) << "nothing was done";
}

TEST_F(SalesServiceTest, ACancelledSaleGivesItsGoodsBackOnce) {
    const server::Device phone = device();
    const VenteModel sold = record(saleOf(phone));
    service.cutAnswer("POST", 1);
    EXPECT_TRUE(resultOf(cancelSale(providers, sold)).isCancelled());
    EXPECT_EQ(server::find(shop().devices, phone.id)->state, "en_stock");
    // The sold passed here still says that the sale stands. Cancelling it a second time must end
    // in the cancelled sale and not in an error.
    EXPECT_TRUE(resultOf(cancelSale(providers, sold)).isCancelled()) << "as when a colleague has just done it";
}

TEST_F(SalesServiceTest, TheRestOfASaleIsCollectedOnceAndOnItsDebt) {
    SaleRequest request = saleOf(device());
    // With a client and a payment below the price, the rest becomes a debt.
    request.clientId = 1;
    request.montantPaye = 10'000;
    const VenteModel shown = record(request);
    const qint64 rest = shown.amountDue();
    service.cutAnswer("POST", 1);
    resultOf(collectOnSale(providers, shown, {.amount = 5'000, .date = now().date()}));
    // 10 000 at the sale and 5 000 now; a payment sent twice after the cut answer would give 20
    // 000.
    EXPECT_EQ(sale(shown.id).montantPaye, 15'000);
    const auto debt = resultOf(findReceivableOf(providers, shown));
    EXPECT_EQ(debt->resteAPayer, rest - 5'000);
    EXPECT_EQ(service.lastRequest("POST /paiements").body["dette_id"], debt->id);
    // shown still knows of 10 000 paid while the server has 15 000, so the caller is told the new
    // rest before more money is taken.
    EXPECT_EQ(failureOf(collectOnSale(providers, shown, {.amount = 5'000, .date = now().date()})),
              "Un règlement vient d’être enregistré : il reste " + formatMoney(rest - 5'000) + ".");

    // The newest payment comes first, and that is the 5 000 just collected; without it 10 000
    // remain paid.
    const auto payment = resultOf(providers.load(paymentsListProvider, QString{"entrant"})).all->front();
    service.cutAnswer("POST", 1);
    resultOf(cancelPayment(providers, payment));
    EXPECT_EQ(sale(shown.id).montantPaye, 10'000);
}

TEST_F(SalesServiceTest, APaymentFarDownTheJournalIsCancelledWithFewRequests) {
    const auto journal = [this] { return *resultOf(providers.load(paymentsListProvider, QString{})).all; };
    journal();
    for (int page = 2; page <= 5; ++page) resultOf(loadMore(providers, paymentsListProvider, QString{}));
    // The last entry of the fifth page. The three payments added next push it over to the sixth.
    const PaiementModel old = journal().back();
    for (int i = 0; i < 3; ++i)  // by colleagues
        shop().payments.push_back({.id = shop().newId(), .amount = 500, .method = "wave", .date = now()});
    service.forgetRequests();
    // The payment is cancelled but the answer is lost, so the journal must be read. Two requests
    // are enough if reading starts at the page where the payment was last seen.
    service.loseAnswer("POST", 1);
    resultOf(cancelPayment(providers, old));
    EXPECT_TRUE(server::find(shop().payments, old.id)->isCancelled);
    EXPECT_EQ(service.countRequests("GET /paiements"), 2) << "it has moved to the next page";
}

TEST_F(SalesServiceTest, TheDebtOfAnOldSaleIsFoundWithFewRequests) {
    SaleRequest request = saleOf(device());
    request.clientId = 1;
    request.montantPaye = 0;
    VenteModel sold = record(request);
    // An index and not a reference, because the 3 000 debts added below can move the elements. The
    // sale just recorded has put its debt last.
    const size_t debt = shop().debts.size() - 1;
    const QDate longAgo = now().date().addYears(-1);
    for (int i = 0; i < 3'000; ++i)
        shop().debts.push_back({shop().newId(), true, 1'000, longAgo, {}, {}, {}, {}, 2});  // from an old notebook
    for (const bool isCorrected : {false, true}) {
        // Gives the debt and the sale one new id, as after a correction, so neither the id nor the
        // date alone leads straight to the debt.
        if (isCorrected) shop().debts[debt].sale = sold.id = shop().newId();  // its date is still the old one
        service.forgetRequests();
        // If no debt is found, the empty model makes the comparison fail instead of reading an
        // empty optional.
        EXPECT_EQ(resultOf(findReceivableOf(providers, sold)).value_or(DetteModel{}).id, shop().debts[debt].id);
        EXPECT_LE(service.requests().size(), 2u) << "of 150 pages";
    }
}

TEST_F(SalesServiceTest, ATradedPhoneComesIntoStockOnce) {
    const server::Device& model = device();
    // Copies the product, since model refers into devices, and taking in the phone can move the
    // elements of that list.
    const auto countOfModel = [&, product = model.product] {
        return std::ranges::count(shop().devices, product, &server::Device::product);
    };
    const auto before = countOfModel();
    const TradeInPhone phone{
        .product = {.id = model.product}, .imei = "490154203237518", .condition = "occasion", .defects = {"Écran"}};
    service.cutAnswer("POST", 1);
    resultOf(stockInTradedPhone(providers, phone, 70'000, now()));
    EXPECT_EQ(countOfModel(), before + 1);
    // The bytes are compared, so the order of the fields counts too. The price stands there twice,
    // for the line and for the phone.
    EXPECT_EQ(writeJson(service.lastRequest("POST /stocks").body),
              QString{R"({"produit_id":%1,"quantite":1,"prix_unitaire":70000,"motif":"Reçu en échange",)"
                      R"("imeis":[{"numero":"490154203237518","prix_achat":70000,"etat":"occasion"}],)"
                      R"("etat":"occasion","defauts":["Écran"]})"}
                  .arg(phone.product.id)
                  .toUtf8());
    shop().depots.clear();
    // Without this the stocks already loaded would be used, and the empty list of the shop would
    // go unnoticed.
    providers.invalidate(stocksProvider);
    EXPECT_EQ(failureOf(stockInTradedPhone(providers, phone, 70'000, now())), "Aucun stock.");
}
