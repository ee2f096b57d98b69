/*
 * Opens the payments page of a shop app against a simulated service and checks its totals,
 * filters, cancelling and recording. The fixture writes four payments straight into the service's
 * data before the page loads them, so the expected sums follow from those four. The tests then tap
 * and type as a user would, and compare the screen with the data the service holds or the requests
 * it received.
 */
#include <gmock/gmock.h>

#include "app/shop/services/sales.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

using namespace testing;

// Every sum that came in or went out.

namespace {

struct JournalApp : ShopApp {
    // Four payments: on a sale, on a debt, free, and one that went out.
    explicit JournalApp(QSize size = {1280, 800}) : ShopApp{logins::owner, size} {
        const auto sold = std::ranges::find(shop().sales, false, &server::Sale::isCancelled);
        sale = sold->id;
        // Replaces the payments of the sample shop, so that 50 000 + 20 000 + 7 000 = 77 000 came
        // in and 72 000 is left after the 5 000 that went out. It has to happen before open(), or
        // the page would load other lines.
        shop().payments = {pay(50'000, "especes"), pay(20'000, "wave"), pay(7'000, "orange_money"),
                           pay(5'000, "cheque")};
        shop().payments[0].sale = sale;
        shop().payments[1].debt = 1;
        shop().payments[2].reference = "OM-4471";
        shop().payments[3].isIncoming = false;
        open("/paiements");
    }

    server::Payment pay(qint64 amount, const QString& method) {
        return {.id = shop().newId(), .isIncoming = true, .amount = amount, .method = method, .date = now()};
    }
    server::Shop& shop() { return service.world().shops.front(); }
    qint64 sale = 0;
};

}  // namespace

TEST(Journal, ItsTotalsAgreeWithItsLines) {
    JournalApp app;
    EXPECT_TRUE(app.shows("77 000 F")) << "came in";
    EXPECT_TRUE(app.shows("72 000 F")) << "is left";

    // Cancelling the sale takes its 50 000 out of both sums, 27 000 in and 22 000 left, without
    // the page being opened again.
    resultOf(cancelSale(app.providers(), resultOf(app.providers().load(saleDetailProvider, app.sale))));
    EXPECT_TRUE(app.shows("Annulé"));
    EXPECT_TRUE(app.shows("27 000 F"));
    EXPECT_TRUE(app.shows("22 000 F"));

    app.type("Référence ou origine…", "libre");
    // The filter keeps the payments with neither sale nor debt: 7 000 in less 5 000 out.
    EXPECT_TRUE(app.shows("2 000 F"));
    EXPECT_TRUE(app.hides("Dette #1"));
    app.tap("Décaissements");
    EXPECT_TRUE(app.shows("-5 000 F"));
    EXPECT_EQ(app.service.lastRequest("GET /paiements").query["sens"], "sortant");
    app.type("Référence ou origine…", "wave");
    app.tap("Effacer les filtres");
    EXPECT_TRUE(app.shows("Dette #1"));
}

TEST(Journal, APaymentIsCancelledOnceAlsoWhenTheAnswerWasLost) {
    JournalApp app;
    app.type("Référence ou origine…", "OM-4471");
    EXPECT_TRUE(app.hides("Dette #1"));
    app.tap("Annuler");
    EXPECT_TRUE(app.shows("7 000 F sortiront de votre journal de caisse. …"));
    app.tap("Revenir");
    EXPECT_EQ(app.service.countRequests("POST /paiements"), 0);

    app.service.cutAnswer("POST", 1);
    app.tap("Annuler");
    app.tap("Annuler le paiement");
    EXPECT_TRUE(app.shows("Paiement annulé."));
    EXPECT_TRUE(app.shows("Annulé"));
    EXPECT_TRUE(app.hides("Annuler")) << "there is nothing left to cancel";
    // The service carried out the request whose answer was cut, so the app must learn of it
    // without a second POST.
    EXPECT_EQ(app.service.countRequests("POST /paiements"), 1);
}

TEST(Journal, AFreePaymentIsRecordedOnceWithAllThatWasTyped) {
    JournalApp app;
    const size_t before = app.shop().payments.size();
    app.tap("Nouveau paiement");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Indiquez le montant."));
    app.tap("Je décaisse");
    app.type("Montant (FCFA)", "12500");
    app.tap("Wave");
    app.tap("Aucun client");
    app.tap("Awa Diop…");
    // Removing the client and choosing again must still end with one client_id in the body.
    app.tap("Retirer Awa Diop");
    app.tap("Aucun client");
    app.tap("Awa Diop…");
    app.tap("Plus de détails");
    app.type("Référence", "  W-99 ");
    app.press("Tab");
    // Without a label the text goes to the field that Tab has reached, here the notes.
    app.type("Transport");
    app.service.cutAnswer("POST", 1);
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Paiement enregistré."));
    EXPECT_TRUE(app.shows("W-99"));
    // One more, not two: the tap without an amount recorded nothing, and the lost answer led to no
    // second payment.
    EXPECT_EQ(app.shop().payments.size(), before + 1);
    EXPECT_EQ(
        writeJson(app.service.lastRequest("POST /paiements").body),
        R"({"sens":"sortant","montant":12500,"mode":"wave","client_id":1,"reference":"W-99","notes":"Transport"})");
}

TEST(Journal, ANarrowWindowShowsItsLinesAndCancelsThem) {
    JournalApp app{{420, 800}};
    EXPECT_TRUE(app.shows("Créance"));
    EXPECT_TRUE(app.shows("− 5 000 F"));
    app.tap("Sorties");
    app.tap("Décaissement");
    // Only reading fails from here on, so the POST that cancels still gets through.
    app.service.dropConnection("GET");
    app.tap("Annuler le paiement");
    EXPECT_TRUE(app.shows("Paiement annulé."));
    EXPECT_TRUE(app.shows("Annulé")) << "though the list can't be loaded again";
    app.service.behave();
    app.tap("Nouveau paiement");
    EXPECT_TRUE(app.hides("Paiements")) << "it is a page of its own";
    app.type("Montant (FCFA)", "700");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Paiement enregistré."));
}
