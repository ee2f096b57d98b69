/*
 * Follows orders between two shops from both sides: answering, payment, delivery, invoice,
 * cancelling, reviewing, and composing a new one. OrdersApp starts with no orders and add() puts
 * in the ones a test needs; the tests then act on the page and compare it with the service's
 * world. Many of them lose answers, hold them back or change the world behind the page, to show
 * that nothing is done twice and that the user learns what really happened. The last tests call
 * the order functions directly, without a page, and use the sample orders that OrdersApp clears
 * away.
 */
#include "app/network/services/orders.h"
#include "app/core/openers.h"
#include "tests/app/core/core_fixture.h"
#include "tests/app/shop/sheets_app.h"
#include "tests/service/sample.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// Orders between shops.

namespace {

struct OrdersApp : ShopApp {
    // The sample orders go first, so that numbers, totals and counts depend on what the test adds.
    explicit OrdersApp(const Login& user = logins::owner, QSize size = {1280, 800}) : ShopApp{user, size} {
        orders().clear();
    }

    std::vector<server::Order>& orders() { return service.world().orders; }

    // From Thiès Connect, unless the shop is the buyer itself: two phones for 190 000 F.
    server::Order& add(const QString& state, bool isSent = false, int daysAgo = 0) {
        // Ids follow the size of the list, from 1 up, so the first order added is C-1 at
        // /commandes/1. Removing one in between would make an id come twice.
        const server::Id id = server::Id(orders().size()) + 1;
        const server::Client own{1, "Moussa Ndoye"}, neighbour{4, "Ousmane Diémé", "70 456 78 90"};
        server::Order order{.id = id,
                            .number = QString{"C-%1"}.arg(id),
                            .date = now().addDays(-daysAgo),
                            .buyer = isSent ? own : neighbour,
                            .buyingShop = isSent ? server::mainShop : server::secondShop,
                            .sellingShop = isSent ? server::secondShop : server::mainShop,
                            .lines = {{1, "Kalyo K15", 2, 95'000}},
                            .state = state};
        // Whatever is past "en_attente" gets an acceptance date equal to its own date, refused and
        // cancelled ones included.
        if (state != "en_attente") order.accepted = order.date;
        // The reference points into a vector and may dangle after the next add(), so use it at
        // once, as in add("en_attente").buyer.name.
        return orders().emplace_back(order);
    }
};

CommandeModel orderIn(const QString& state, qint64 total = 0) { return {.statut = state, .total = total}; }

}  // namespace

TEST(Orders, AReceivedOneGoesStepByStepToItsDeliveryAndItsInvoice) {
    OrdersApp app;
    app.add("en_attente");
    app.open("/commandes");
    EXPECT_TRUE(app.shows("AUJOURD’HUI"));
    app.tap("Accepter");
    EXPECT_TRUE(app.shows("Commande acceptée."));
    app.tap("C-1");
    EXPECT_TRUE(app.shows("Acceptée : elle reste en cours jusqu’au paiement."));
    app.tap("Marquer payée");
    EXPECT_TRUE(app.shows("Payée : il reste à l’expédier."));
    // Clicks again on the same spot, where the next step's button may have appeared. Waiting for
    // answers gives a wrongly sent request the time to change the state before it is checked.
    app.tapAgain();
    app.waitForAnswers();
    EXPECT_EQ(app.orders().front().state, "payee") << "an impatient click doesn't send it off, too";
    app.tap("Marquer expédiée");
    app.tap("Marquer livrée");
    EXPECT_TRUE(app.shows("Livrée : la commande est terminée."));
    EXPECT_EQ(app.orders().front().state, "livree");
    // Accept, paid, sent and delivered make four; the impatient click added none.
    EXPECT_EQ(app.service.countRequests("POST"), 4);

    app.tap("Facturer la commande");
    app.tap("Facturer");
    EXPECT_TRUE(app.shows("Facture créée."));
    EXPECT_TRUE(app.waitUntil([&] { return app.location().startsWith("/factures/"); }));
    EXPECT_TRUE(app.shows("Ousmane Diémé"));
}

TEST(Orders, AreSeenAndAcceptedInASmallWindow) {
    OrdersApp app{logins::owner, {900, 600}};
    app.add("en_attente");
    app.open("/commandes");
    EXPECT_TRUE(app.shows("Kalyo K15"));
    // Pressed in the list itself: the order is never opened here.
    app.tap("Accepter");
    EXPECT_TRUE(app.hides("Accepter"));
    EXPECT_EQ(app.orders().front().state, "acceptee");
}

TEST(Orders, AreCountedInTheMenuUntilTheyAreAnswered) {
    ManualClock clock;
    OrdersApp app;
    app.add("en_attente");
    app.service.world().notifications.push_back(
        {.id = 900, .account = 1, .title = "Nouvelle commande", .created = now()});
    // The order and its notification arrived while the app was running. A minute lets the app ask
    // again, and the menu then has to show the 1.
    clock.advance(1min);
    app.tap("Commandes, 1");
    app.tap("Accepter");
    EXPECT_TRUE(app.hides("Commandes, 1"));
    EXPECT_TRUE(app.shows("Commandes"));
}

TEST(Orders, TheKeyboardAloneRefusesWithAReason) {
    OrdersApp app;
    // Yesterday's order is C-1 from Ousmane Diémé, today's is C-2 from Adja Sy. The first is the
    // one refused below, so orders().front() holds the reason.
    app.add("en_attente", false, 1);
    app.add("en_attente").buyer.name = "Adja Sy";
    app.open("/commandes");
    EXPECT_TRUE(app.shows("Adja Sy"));
    app.tabTo("Adja Sy");
    app.press("Return");
    app.tabTo("Accepter");
    app.press("Return");
    EXPECT_TRUE(app.shows("Commande acceptée."));
    EXPECT_TRUE(app.shows("Marquer payée"));
    app.press("Return");
    EXPECT_TRUE(app.focusIsOn("Marquer payée")) << "an Enter too many doesn't press what has just come";
    app.open("/commandes");
    app.tabTo("Ousmane Diémé");
    app.press("Return");
    app.tabTo("Refuser");
    app.press("Return");
    // No field is named: the text goes where the focus is, so this also checks that the reason
    // field has it. The spaces must be gone from the saved reason.
    app.type(" Plus en stock ");
    app.press("Return");
    EXPECT_TRUE(app.shows("Commande refusée."));
    EXPECT_TRUE(app.shows("Refusée par le vendeur."));
    EXPECT_EQ(app.orders().front().reason, "Plus en stock");
    EXPECT_TRUE(app.hides("Reste à payer")) << "nothing is";
}

TEST(Orders, TheReasonOfARefusalThatFailedIsKept) {
    OrdersApp app;
    app.add("en_attente");
    app.open("/commandes/1");
    app.service.failWith(500, "POST /commandes/1/refuser", 1);
    app.tap("Refuser");
    app.type("Motif (facultatif)", "Plus en stock");
    app.press("Return");
    EXPECT_TRUE(app.shows("Tolvi a une panne."));
    // The second try has to wait until the page accepts it again after the failure.
    EXPECT_TRUE(app.waitUntil([&] { return app.isEnabled("Refuser"); }));
    app.tap("Refuser");
    // The form opens with the reason typed before the failure, and Return sends it without typing
    // it again.
    EXPECT_EQ(app.valueOf("Motif (facultatif)"), "Plus en stock");
    app.press("Return");
    EXPECT_TRUE(app.shows("Commande refusée."));
    EXPECT_EQ(app.orders().front().reason, "Plus en stock");
}

TEST(Orders, WhatSomebodyElseDidMeanwhileIsShown) {
    OrdersApp app;
    app.add("en_attente");
    app.open("/commandes/1");
    EXPECT_TRUE(app.isEnabled("Accepter"));
    EXPECT_TRUE(app.shows("À vous de répondre."));
    EXPECT_TRUE(app.shows("Appeler Ousmane Diémé"));
    EXPECT_TRUE(app.hides("Appeler Moussa Ndoye")) << "who is the user";
    // The buyer cancels while the page still offers "Accepter". The tap has to meet a refusal, and
    // the page must then show the new state instead of its old buttons.
    app.orders().front().state = "annulee";
    app.tap("Accepter");
    EXPECT_TRUE(app.shows("Cette commande a changé entre-temps."));
    EXPECT_TRUE(app.shows("Annulée par l’acheteur."));
    EXPECT_TRUE(app.hides("Refuser"));
}

TEST(Orders, AnAnswerIsSeenThoughNothingCanBeLoadedAgain) {
    OrdersApp app;
    app.add("en_attente");
    app.open("/commandes");
    EXPECT_TRUE(app.isEnabled("Accepter"));
    // From here each GET fails while POSTs still pass, so the accepted state can come only from
    // the answer to the POST itself.
    app.service.dropConnection("GET");
    app.tap("Accepter");
    EXPECT_TRUE(app.shows("Commande acceptée."));
    EXPECT_TRUE(app.hides("Refuser"));
}

TEST(Orders, NothingIsDoneTwiceThoughEveryAnswerIsLost) {
    OrdersApp app;
    app.add("en_attente");
    // Without a number, the answer to each POST is lost, though the service has acted on it. The
    // app must find out by reading and not by sending again: one POST to accept and one to invoice
    // make the two counted at the end.
    app.service.cutAnswer("POST");
    // Taken beforehand because the shop may already have documents; the invoice must add exactly
    // one.
    const size_t documents = app.service.world().shops.front().documents.size();
    app.open("/commandes/1");
    app.tap("Accepter");
    EXPECT_TRUE(app.shows("Commande acceptée."));
    app.tap("Facturer la commande");
    app.tap("Facturer");
    EXPECT_TRUE(app.waitUntil([&] { return app.location().startsWith("/factures/"); }));
    EXPECT_EQ(app.service.world().shops.front().documents.size(), documents + 1);
    EXPECT_EQ(app.service.countRequests("POST"), 2);
}

TEST(Orders, TheBuyerFollowsCancelsAndReviews) {
    OrdersApp app;
    // C-1, delivered yesterday, is the one to review; C-2, paid today, is the one to cancel.
    app.add("livree", true, 1);
    app.add("payee", true);
    app.open("/commandes");
    app.tap("Envoyées (j’achète)");
    app.tap("C-2");
    app.tap("Annuler");
    app.tap("Annuler la commande");
    EXPECT_TRUE(app.shows("Commande annulée."));
    app.tap("Retour");

    app.tap("Noter");
    EXPECT_FALSE(app.isEnabled("Continuer"));
    app.tap("2 étoiles");
    // The second tap must not skip the next step, where "Retard" still has to be chosen.
    app.doubleTap("Continuer");
    app.tap("Retard");
    app.tap("Retour");
    app.tap("4 étoiles");  // on second thoughts
    app.tap("Continuer");
    app.tap("Bon prix");
    app.tap("Détailler (facultatif)");
    app.tap("Communication, 5 étoiles");
    app.tap("Continuer");
    app.type(" Rien à dire ");
    app.service.cutAnswer("POST", 1);
    app.tap("Envoyer");
    EXPECT_TRUE(app.shows("Merci pour votre note."));
    // "Retard" went with the 2 stars and must not be sent along with the 4. Of the detailed
    // ratings the one given is sent and no others, and the comment loses its outer spaces.
    EXPECT_EQ(
        app.service.lastRequest("POST /commandes/1/avis").body,
        (Json{{"note", 4}, {"commentaire", "Rien à dire"}, {"points_forts", {"bon_prix"}}, {"communication", 5}}));
    EXPECT_TRUE(app.shows("Ma note"));
}

TEST(Orders, AreFoundByWhatTheyHoldAndByStatus) {
    OrdersApp app;
    // C-1 holds another phone than C-2 and C-3, so a search by model can tell them apart.
    app.add("livree", false, 1).lines.front().name = "Nimba N9";
    app.add("refusee");
    app.add("en_attente");
    app.open("/commandes");
    // Each order is 2 × 95 000 = 190 000 F; C-1 and C-3 make 380 000 F, and C-2 is refused.
    EXPECT_TRUE(app.shows("380 000 F")) << "without the refused one";
    app.type("Client, numéro ou appareil…", "nimba");
    EXPECT_TRUE(app.hides("C-3"));
    // The total still counts all three while the search hides some.
    EXPECT_TRUE(app.shows("3 commandes au total"));
    EXPECT_TRUE(app.shows("C-1"));
    // Together with "nimba" this matches nothing, since the refused order holds a Kalyo. Clearing
    // the filters drops the search too, so the same status then finds C-2.
    app.tap("Refusée");
    app.tap("Effacer les filtres");
    app.tap("Refusée");
    EXPECT_TRUE(app.hides("C-3"));
    EXPECT_TRUE(app.shows("C-2"));
    EXPECT_EQ(app.service.lastRequest("GET /commandes/ventes").query["statut"], "refusee");
}

TEST(Orders, AnEmployeeAnswersForTheShop) {
    OrdersApp app{logins::employee};
    // The employee's rights become orders alone. The app had already signed in when it was built,
    // so it signs in again to work with the new ones.
    for (server::Account& account : app.service.world().accounts)
        if (account.id == 2) account.memberships.front().access = QStringList{"commandes"};
    app.signIn(logins::employee);
    app.add("acceptee");
    app.open("/commandes/1");
    app.tap("Marquer payée");
    EXPECT_TRUE(app.shows("Commande marquée payée."));
}

TEST(Orders, AnOrderIsMadeOfOneSellersPhones) {
    OrdersApp app{logins::owner, {420, 860}};
    server::World& world = app.service.world();
    // A copy of the last shop, with its stock, under its own id and name. The id has to be set
    // before the stock is published for shop 5.
    world.shops.push_back(world.shops.back());  // a third one
    world.shops.back().id = 5;
    world.shops.back().name = "Galerie Mobile";
    world.accounts.push_back({.id = 50, .name = "Adja Sy", .memberships = {{5, "proprietaire"}}});
    server::publishStock(world, 5);
    const auto add = [&](const char* button, const char* shop) {
        app.tap(button);
        app.type("Modèle, boutique…", QString{"oriva 14 "} + shop);
        // Waits until the results have narrowed to the model typed; Down and Return would
        // otherwise pick from the earlier list.
        EXPECT_TRUE(app.hides("Oriva 13"));
        app.press("Down, Return");
    };
    app.open("/commandes");
    app.tap("Nouvelle commande");
    add("Ajouter un appareil", "Thiès");
    app.tap("Une de plus");
    add("Ajouter un autre appareil", "Galerie");
    EXPECT_TRUE(app.shows("Une commande s’adresse à un seul vendeur…"));
    // Twenty more than chosen goes past what the seller has, so the quantity must stop at the
    // stock with a message.
    for (int i = 0; i < 20; ++i) app.tap("Une de plus");
    EXPECT_TRUE(app.shows("Il ne reste que … de cet appareil."));
    app.type("Message au vendeur", "Pour vendredi");
    app.service.cutAnswer("POST", 1);
    app.tap("Envoyer la commande - …");
    EXPECT_TRUE(app.shows("Commande envoyée au vendeur."));
    EXPECT_TRUE(app.shows("Thiès Connect")) << "among those that were sent";
    EXPECT_EQ(app.orders().size(), 1);
    EXPECT_EQ(app.orders().front().notes, "Pour vendredi");
}

TEST(Orders, OfAnotherShopOfTheUsersSayWhichOne) {
    OrdersApp app{logins::memberOfTwoShops};
    app.tap("Thiès Connect, Ma boutique");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    // add() makes Thiès Connect the buyer, which is the shop being worked in. With 77 instead,
    // Jamm Mobile is the user's one shop in this order, and the page has to name it.
    app.add("en_attente").buyingShop = 77;
    app.open("/commandes/1");
    EXPECT_TRUE(app.shows("Cette commande est celle de Jamm Mobile. « Changer de compte » vous y mène."));
    EXPECT_TRUE(app.hides("Réessayer"));
}

TEST(Orders, AreAnsweredForTheShopWhereTheUserWorks) {
    OrdersApp app{logins::memberOfTwoShops};
    app.tap("Jamm Mobile, …");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    // Both shops are the user's, but the work is done in Jamm Mobile, which is the buyer here. It
    // may cancel; accepting belongs to the other side.
    app.add("en_attente", true);  // from the shop that is theirs
    app.open("/commandes/1");
    EXPECT_TRUE(app.shows("Annuler"));
    EXPECT_TRUE(app.hides("Accepter"));
}

namespace {

// Leaves one phone chosen and the order ready to send. A test with a ManualClock must pass it in,
// or the pause that starts the search never comes.
void composeOrder(ShopApp& app, ManualClock* clock = nullptr) {
    app.open("/commandes/nouvelle");
    app.tap("Ajouter un appareil");
    app.type("Modèle, boutique…", "oriva 14 ");
    if (clock) clock->advance(1s);  // the search waits for a pause in typing
    app.tap("Oriva 14, …");
    EXPECT_TRUE(app.isEnabled("Envoyer la commande"));
}

}  // namespace

TEST(Orders, GoOutOnlyAsTheBuyerHasSeenThem) {
    OrdersApp app;
    composeOrder(app);
    const auto change = [&app](qint64 price, int quantity) {
        // The discount goes to 0 so that the price set is the price paid, whatever the listing had
        // before.
        for (server::Listing& listing : app.service.world().listings)
            listing.price = price, listing.discount = 0, listing.quantity = quantity;
    };
    // Comes after the order was composed, so the buyer has seen another price. The first attempt
    // is stopped and shows the new one, the second finds nothing left, and the third goes out
    // because 987 000 F is by now the price on show.
    change(987'000, 3);
    app.tap("Envoyer la commande");
    EXPECT_TRUE(app.shows("Le vendeur a changé son prix.…"));
    EXPECT_TRUE(app.shows("987 000 F"));
    change(987'000, 0);
    app.tap("Envoyer la commande");
    EXPECT_TRUE(app.shows("Cet appareil n’est plus disponible."));
    EXPECT_TRUE(app.orders().empty());
    change(987'000, 3);
    app.tap("Envoyer la commande");
    EXPECT_TRUE(app.shows("Commande envoyée au vendeur."));
    EXPECT_EQ(app.orders().size(), 1);
}

TEST(Orders, OneThatWasChangedAfterItsAnswerWasLostIsNotTheOneThatArrived) {
    ManualClock clock;
    OrdersApp app;
    // Enough stock for a second piece to be added later.
    for (server::Listing& listing : app.service.world().listings) listing.quantity = 3;
    composeOrder(app, &clock);
    // The order arrives but its answer is kept waiting. The test waits until the world holds it
    // before cutting the GETs, so the app can neither hear of it nor look it up.
    app.service.holdBack("POST /commandes", 1);
    app.tap("Envoyer la commande");
    EXPECT_TRUE(app.waitUntil([&] { return app.orders().size() == 1; }));
    app.service.dropConnection("GET");
    const auto isGivenUp = [&] {
        clock.advance(20s);  // the program's patience begins when it hears that all of the order has left
        return app.texts().join(' ').contains("on ne sait pas encore");
    };
    EXPECT_TRUE(app.waitUntil(isGivenUp));
    app.service.behave();
    for (server::Listing& listing : app.service.world().listings) listing.quantity = 0;  // this order has taken them
    // Two pieces now, while the order that arrived has one. The app must not take the one for the
    // other silently, so it offers the first version, and choosing that sends no second order.
    app.tap("Une de plus");
    app.tap("Envoyer la commande");
    EXPECT_TRUE(app.shows("Ma première version, sans mes corrections"));
    app.tap("C-00001 · Thiès Connect · 1 pièce · …");
    EXPECT_TRUE(app.shows("Commande envoyée au vendeur."));
    EXPECT_TRUE(app.shows("C-00001 · Thiès Connect · 1 pièce · …"));
    EXPECT_EQ(app.orders().size(), 1);
}

TEST(Orders, ThoseWithSomebodyAreReviewedFromTheirPage) {
    // SheetsApp keeps the sample orders, C-00035 and C-00038 among them. Reviewing the first must
    // leave the second still to review.
    SheetsApp app;
    start(openOrdersToReview(app.page, 4, "Ousmane Diémé"));
    app.tap("Commande C-00035…");
    app.tap("5 étoiles");
    for (const char* step : {"Continuer", "Continuer", "Envoyer"}) app.tap(step);
    EXPECT_TRUE(app.shows("Commande C-00035…Ma note 5/5"));
    EXPECT_TRUE(app.shows("Commande C-00038…À noter"));
}

struct OrdersServiceTest : CoreTest {
    OrdersServiceTest() { signIn(); }
};

TEST_F(OrdersServiceTest, FiguresLeaveOutWhatEndedWithoutADelivery) {
    // 10 + 20 + 30 + 100 = 160; the refused 40 and the cancelled 80 stay out. The delivered order
    // counts in the amount but not as in progress.
    const OrderFigures figures = figuresOf({orderIn("en_attente", 10), orderIn("acceptee", 20), orderIn("livree", 30),
                                            orderIn("refusee", 40), orderIn("annulee", 80), orderIn("expedie", 100)});
    EXPECT_EQ(figures.toProcess, 1);
    EXPECT_EQ(figures.inProgress, 2) << "with the one whose status came later than this version";
    EXPECT_EQ(figures.amount, 160);
}

TEST_F(OrdersServiceTest, AReviewPutRightAfterALostAnswerIsTheOneThatCounts) {
    const CommandeModel order{.id = 35};
    // The first review is stored, but its answer is lost and the GETs fail, so the app can't tell.
    // The corrected 4 must then replace the stored 2 instead of being taken for the same review
    // arriving late.
    service.cutAnswer("POST", 1);
    service.dropConnection("GET");
    EXPECT_TRUE(failureOf(reviewOrder(providers, order, {.note = 2})).contains("on ne sait pas encore"));
    service.behave();
    resultOf(reviewOrder(providers, order, {.note = 4}));
    EXPECT_EQ(service.world().orders[34].reviews.at(1)["note"], 4);
}
