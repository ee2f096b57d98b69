/*
 * Drives the debts and clients pages through a whole app, by the French texts a user sees, against
 * a simulated service. A test acts on the screen, then checks both what is shown and which
 * requests the service received with what body. The service's data can be changed directly, which
 * plays a colleague at another device. Faults and delays are set before the tap that causes the
 * request, and lifted with letGo or behave. Many tests build on debt 1 of the first shop, on which
 * Awa Diop still owes 75 000 F.
 */
#include <QApplication>
#include <QTest>

#include "app/core/session.h"
#include "engine/channels/channel_names.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The second half of the shop owner's first road: somebody comes to pay what they owe.

namespace {

struct DebtsApp : ShopApp {
    using ShopApp::ShopApp;

    // Goes from the list to an open settlement form with nothing chosen in it yet. The name is
    // typed into the search first, then the row that is found is tapped.
    void openSettlement(const QString& client) {
        open("/dettes");
        type("Nom du client ou du fournisseur…", client);
        tap(client);
        tap("Encaisser");
    }
    void beginDebt() {
        open("/dettes");
        tap("Nouvelle dette");
        type("Montant (FCFA)", "40000");
    }
    // Writes into the service's data behind the app's back: no request is made, so the app can
    // learn of the payment only by reading again. It is tied to debt 1 of the first shop.
    void payAtAnotherDevice(server::Francs amount) {
        server::Shop& shop = service.world().shops.front();
        shop.payments.push_back({.id = shop.newId(), .isIncoming = true, .amount = amount, .debt = 1});
    }
};

}  // namespace

TEST(Debts, AClientPaysAPartOfWhatIsOwed) {
    DebtsApp app;
    app.openSettlement("Awa Diop");
    app.tap("Wave");
    // Escape with only a method chosen already raises the question; the next tap answers it and
    // stays in the form.
    app.press("Escape");
    app.tap("Annuler");  // what was chosen isn't lost without a question either
    app.type("Montant", "25000");
    app.tap("Non, l’ajouter");
    app.tap("Enregistrer le règlement");

    EXPECT_TRUE(app.shows("Règlement enregistré."));
    // 75 000 owed less the 25 000 just paid.
    EXPECT_TRUE(app.shows("50 000 F")) << "the list knows at once";
    EXPECT_TRUE(app.shows("Partielle"));
    const Json body = app.service.lastRequest("POST /dettes/1/regler").body;
    EXPECT_EQ(body["montant"], 25'000);
    EXPECT_EQ(body["mode"], "wave");
    // "Non, l’ajouter" is sent as true; FourKeysPayADebtInFull checks that the other answer is
    // sent as false.
    EXPECT_EQ(body["dans_le_budget"], true);

    app.tap("Awa Diop");
    EXPECT_TRUE(app.shows("On vous doit 50 000 F…"));
    EXPECT_TRUE(app.shows("25 000 F")) << "among the payments";
}

TEST(Debts, ASettledOneIsNotRemindedOf) {
    QStringList told;
    answerChannel(notificationsChannel, [&](const QString& method, const Json& arguments, const Reply& reply) {
        // Calls to showFor are left out, so that the list holds only the other calls, each as its
        // method and id.
        if (method != u"showFor") told += method + ' ' + jsonText(arguments["id"]);
        reply.success();
    });
    DebtsApp app;
    app.openSettlement("Awa Diop");
    app.tap("Tout le reste");
    app.tap("Non, l’ajouter");
    // Forgets what was told while the pages opened, so that the first entry below comes from the
    // settlement.
    told.clear();
    app.tap("Enregistrer le règlement");
    EXPECT_TRUE(app.shows("Règlement enregistré."));
    // value(0) gives an empty string when nothing was told, so the test then fails instead of
    // reading past the end.
    EXPECT_EQ(told.value(0), "cancel 1");
    // The handler refers to the local list, so it has to be taken away before the test returns.
    answerChannel(notificationsChannel, {});
}

TEST(Debts, ArePaidOnTheServicesDayWhateverTheComputersClockTells) {
    for (const int daysAhead : {1, -1}) {
        DebtsApp app;
        app.openSettlement("Awa Diop");
        // The service's day moves only once the form is open, so a date fixed at opening would
        // fail here. With 1 the service is a day behind the computer, with -1 a day ahead.
        app.service.daysBehind = daysAhead;
        app.tap("Tout le reste");
        app.tap("Non, l’ajouter");
        app.tap("Enregistrer le règlement");
        EXPECT_TRUE(app.shows("Règlement enregistré."));
        // For 1 this is yesterday by the computer's clock, for -1 it is tomorrow.
        const QDate there = QDate::currentDate().addDays(-daysAhead);
        EXPECT_EQ(app.service.lastRequest("POST /dettes").body["date_paiement"], isoDate(there).toStdString());
    }
}

TEST(Debts, TheKeyboardAloneSettlesADebtOnceHoweverLongEnterIsHeld) {
    DebtsApp app;
    app.open("/dettes");
    app.type("Awa Diop");  // the search has the focus from the start
    app.press("Down, Tab");
    EXPECT_TRUE(app.focusIsOn("Régler"));
    app.press("Space");
    EXPECT_TRUE(app.shows("Awa Diop · Reste 75 000 F…"));
    app.type("75000");
    app.tabTo("Oui, déjà compté");
    app.press("Space");
    // The answer has to stay out while the keys below arrive, or they wouldn't fall into the time
    // in which a second payment could start.
    app.service.holdBack("POST");
    app.tabTo("Enregistrer le règlement");
    // Presses without a release, as from a key that is held. The focused widget is asked for anew
    // each time, because the first press may move the focus.
    for (int i = 0; i < 20; ++i) QTest::keyPress(QApplication::focusWidget(), Qt::Key_Return);
    app.press("Return, Return");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Règlement enregistré."));
    EXPECT_TRUE(app.shows("Soldée"));
    // Twenty-two presses of Enter in all, one payment.
    EXPECT_EQ(app.service.countRequests("POST /dettes"), 1);
    EXPECT_TRUE(app.hides("Encaisser")) << "the held key opens nothing else";

    // The settled row no longer has its button, so the focus needs a new place; Tab must go on
    // from the row and not from the start of the window.
    app.press("Tab");
    EXPECT_TRUE(app.focusIsOn("Awa Diop")) << "its button has gone, the row is still there";
    app.press("Return");
    app.tabTo("Voir le client");
    app.press("Return");
    EXPECT_TRUE(app.shows("Achats"));
    app.press("Tab");
    EXPECT_TRUE(app.focusIsOn("Retour")) << "in the new page, not in the menu";
}

TEST(Debts, FourKeysPayADebtInFull) {
    DebtsApp app;
    app.open("/dettes");
    app.type("Awa Diop");
    app.tabTo("Régler");
    // Space opens the form from the focused button, T takes the whole rest, O answers that it is
    // already counted, and Return saves. The amount and the false below show that both letters
    // were understood.
    app.press("Space, T, O, Return");
    EXPECT_TRUE(app.shows("Règlement enregistré."));
    const Json body = app.service.lastRequest("POST /dettes/1/regler").body;
    EXPECT_EQ(body["montant"], 75'000);
    EXPECT_EQ(body["dans_le_budget"], false);
}

TEST(Debts, TheLettersOfAScannedNumberAnswerNothing) {
    DebtsApp app;
    app.openSettlement("Awa Diop");
    app.type("Montant", "5000");
    app.tabTo("Oui, déjà compté");
    app.press("Space");
    // The number holds a T, which is a key of this form as the test above shows, and digits that
    // could end up in the amount. Taken as keys, the T alone would turn 5 000 into 75 000.
    app.scan("TN1DPK7K9N");
    EXPECT_EQ(app.valueOf("Montant"), "5.000");
    EXPECT_TRUE(app.isSelected("Oui, déjà compté"));
}

TEST(Debts, APaymentStartsFromWhatIsOwedNow) {
    DebtsApp app;
    app.openSettlement("Awa Diop");
    app.type("Montant", "60000");
    app.tap("Oui, déjà compté");

    // Of 75 000 only 50 000 is left now, which is less than the 60 000 already typed.
    app.payAtAnotherDevice(25'000);
    // This attempt must end in a message with the form still open and its rest brought up to date.
    app.press("Return");
    EXPECT_TRUE(app.shows("Un règlement vient d’être enregistré : il reste 50 000 F."));
    EXPECT_TRUE(app.shows("Awa Diop · Reste 50 000 F…"));
    EXPECT_EQ(app.valueOf("Montant"), "60.000") << "nothing typed is lost";
    app.tap("Tout le reste");
    app.press("Return");
    EXPECT_TRUE(app.shows("Soldée"));
    // The whole rest is worked out from the new 50 000, not from the 75 000 the form was opened
    // with.
    EXPECT_EQ(app.service.lastRequest("POST /dettes/1/regler").body["montant"], 50'000);
}

TEST(Debts, WithoutAConnectionNothingTypedIsLostAndNothingIsPaidTwice) {
    DebtsApp app;
    app.open("/dettes");
    // The list has to be loaded before the line goes, as it is what the page shows later without a
    // connection. The clients haven't been opened yet and so have nothing to show.
    EXPECT_TRUE(app.shows("Awa Diop"));

    app.service.dropConnection();
    app.open("/clients");
    EXPECT_TRUE(app.shows("Pas de connexion internet")) << "it has no data that could be old";
    app.openSettlement("Awa Diop");
    EXPECT_TRUE(app.shows("Hors ligne — données …"));
    EXPECT_TRUE(app.shows("Le reste dû a pu changer : il est vérifié avant l’enregistrement."));
    app.tap("Tout le reste");
    app.tap("Oui, déjà compté");
    app.tap("Enregistrer le règlement");
    EXPECT_TRUE(app.shows("Impossible de joindre Tolvi. Vérifiez votre connexion."));
    // The failed attempt leaves the form as it was, so that the same button can be tapped again
    // below.
    EXPECT_EQ(app.valueOf("Montant"), "75.000");

    app.service.behave();
    app.service.cutAnswer("POST", 1);  // the payment arrives, its answer doesn't
    app.tap("Enregistrer le règlement");
    EXPECT_TRUE(app.shows("Règlement enregistré."));
    EXPECT_TRUE(app.shows("Soldée"));
    // Counted over the whole test: neither the attempt without a connection nor the lost answer
    // may lead to a second payment at the service.
    EXPECT_EQ(app.service.countRequests("POST /dettes/1/regler"), 1);
}

TEST(Debts, ALineCutRightAfterAPaymentBringsNoOlderDebtBack) {
    DebtsApp app;
    app.openSettlement("Awa Diop");
    app.tap("Tout le reste");
    app.tap("Oui, déjà compté");
    app.service.holdBack("POST");
    app.tap("Enregistrer le règlement");
    // The payment has to be on its way before the reads are cut, so that it alone gets through.
    app.sent("POST");
    // Only reads fail from here on. The list can't be fetched again after the payment, so "Soldée"
    // must not be replaced by the older state with 75 000 owed.
    app.service.dropConnection("GET");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Règlement enregistré."));
    EXPECT_TRUE(app.shows("Hors ligne — données …"));
    EXPECT_TRUE(app.shows("Soldée"));
}

TEST(Debts, WhoGivesUpAPaymentWhoseAnswerWasLostIsAskedBeforeItIsMadeAgain) {
    DebtsApp app;
    // Used twice with the same client and amount, since the second time has to look like a repeat
    // of the first.
    const auto pay = [&] {
        app.openSettlement("Awa Diop");
        app.type("Montant", "25000");
        app.tap("Oui, déjà compté");
        app.tap("Enregistrer le règlement");
    };
    app.service.holdBack("POST");
    app.service.cutAnswer("POST");
    pay();
    app.sent("POST");
    // With the line gone as well, the app can't look up whether the payment arrived, and has to
    // say that it doesn't know. Cutting the connection before the request was sent would test a
    // payment that never left.
    app.service.dropConnection();
    app.service.letGo();
    EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore si c’est enregistré. …"));
    // Closing asks once more, because the payment may exist although the form never said so.
    app.tap("Fermer");
    EXPECT_TRUE(app.shows("La connexion a coupé : c’est peut-être déjà enregistré. …"));
    app.tap("Abandonner");
    app.service.behave();

    pay();
    // The second attempt finds the first payment and offers it. Choosing it ends in success
    // without another request, which the count below confirms.
    app.tap("Awa Diop · 25 000 F · …");
    EXPECT_TRUE(app.shows("Règlement enregistré."));
    EXPECT_EQ(app.service.countRequests("POST /dettes/1/regler"), 1);
}

TEST(Debts, AColleaguesPaymentIsNotTakenForOneThatNeverArrived) {
    // Lets the test move the time on by itself instead of waiting for it.
    ManualClock clock{now()};
    DebtsApp app;
    app.openSettlement("Awa Diop");
    app.type("Montant", "25000");
    app.tap("Oui, déjà compté");
    // Just one POST is lost on its way there, unlike cutAnswer, where the service does get the
    // payment.
    app.service.dropConnection("POST", 1);
    app.tap("Enregistrer le règlement");
    app.sent("POST");
    server::Shop& shop = app.service.world().shops.front();
    // Same debt and same amount as the lost payment, so the app could mistake it for its own. The
    // service now holds one payment where two were meant.
    shop.payments.push_back({.id = shop.newId(), .isIncoming = true, .amount = 25'000, .method = "especes", .debt = 1});
    app.pass(clock, 15s);  // it is looked for a while

    app.hand("<500>");  // what is typed at once isn't meant for a question
    app.tabTo("Enregistrer ma saisie");
    app.press("Return");
    EXPECT_TRUE(app.shows("Règlement enregistré."));
    EXPECT_TRUE(app.shows("25 000 F")) << "is left of 75 000";
    // 75 000 less twice 25 000: the colleague's payment and the user's own both count.
    EXPECT_EQ(shop.rest(*server::find(shop.debts, 1)), 25'000);
}

TEST(Debts, ADebtIsPostponedRemindedOfAndCancelled) {
    DebtsApp app;
    QString address;
    // Catches the address that would be opened outside the app and reports success.
    answerChannel(linksChannel, [&](const QString&, const Json& arguments, const Reply& reply) {
        address = jsonText(arguments["address"]);
        reply.success(true);
    });
    app.open("/dettes");
    app.tap("Awa Diop");
    app.tap("Échéance");
    app.tap("Sans échéance");
    EXPECT_TRUE(app.shows("Échéance retirée."));
    // The due date has to be sent as an explicit null; a body without the field would not match.
    EXPECT_EQ(app.service.lastRequest("POST /dettes/1/echeance").body, Json({{"date_echeance", nullptr}}));

    app.tap("Awa Diop");
    app.tap("Rappel WhatsApp");
    EXPECT_TRUE(app.waitUntil([&] { return !address.isEmpty(); }));
    // The number comes with its country code, and the text is percent-encoded, with its comma and
    // its typographic apostrophe.
    EXPECT_TRUE(address.contains("/221765339160?text=Bonjour%20Awa%20Diop%2C%20c%E2%80%99est%20Jamm%20Mobile."))
        << qPrintable(address);
    answerChannel(linksChannel, {});

    app.tap("Awa Diop");
    // The first tap opens the question, the second confirms it: both buttons bear the same text.
    app.tap("Annuler la dette");
    app.tap("Annuler la dette");
    EXPECT_TRUE(app.shows("Dette annulée."));
    // A cancelled debt stays in the list and can be opened, but takes no more money.
    app.tap("Awa Diop");
    EXPECT_TRUE(app.shows("Voir le client"));
    EXPECT_TRUE(app.hides("Encaisser"));
}

TEST(Debts, AnOpenOneKeepsItsNewestAmountWhileItIsReadAgain) {
    DebtsApp app;
    app.open("/dettes");
    app.tap("Awa Diop");
    EXPECT_TRUE(app.shows("On vous doit 75 000 F…"));
    // Lets the first reading finish, so that an answer from before the colleague's payment can't
    // arrive after it.
    app.waitForAnswers();
    app.payAtAnotherDevice(25'000);
    app.providers().loadAgainWhatIsWatched();
    EXPECT_TRUE(app.shows("On vous doit 50 000 F…"));
    app.waitForAnswers();
    // Without this, the wait for the request below would be satisfied by a reading that was made
    // earlier.
    app.service.forgetRequests();
    app.service.holdBack("GET /dettes/1");
    app.providers().loadAgainWhatIsWatched();
    app.sent("GET /dettes/1");
    // While the third reading is held, the page must show the 50 000 of the second one, neither
    // the 75 000 of the first nor an empty page.
    EXPECT_TRUE(app.shows("On vous doit 50 000 F…"));
}

TEST(Debts, ACancellationHeedsWhatAColleagueHasJustRecorded) {
    DebtsApp app;
    app.open("/dettes");
    app.tap("Awa Diop");
    app.tap("Annuler la dette");
    // The payment comes between the question and its confirmation, so what the page knew when it
    // asked is out of date.
    app.payAtAnotherDevice(25'000);
    app.tap("Annuler la dette");
    EXPECT_TRUE(app.shows("Un règlement vient d’être enregistré : il reste 50 000 F."));
    EXPECT_TRUE(app.shows("Partielle"));
}

TEST(Debts, ACancellationGoesToNoShopThatIsOpenedMeanwhile) {
    DebtsApp app{logins::memberOfTwoShops};
    const auto& shops = app.service.world().shops;
    resultOf(switchSpace(app.providers(), shops[0].id));
    app.open("/dettes");
    app.tap("Awa Diop");
    app.tap("Annuler la dette");
    app.waitForAnswers();
    app.service.forgetRequests();
    // Confirming reads the debt again first. Holding that reading opens the gap in which the shop
    // is changed.
    app.service.holdBack("GET /dettes/1");
    app.tap("Annuler la dette");
    app.sent("GET /dettes/1");
    // The rest of the cancellation must notice that another shop is open now; the count below
    // shows that nothing was sent to either of them.
    resultOf(switchSpace(app.providers(), shops[1].id));
    app.service.letGo();
    EXPECT_TRUE(app.shows("Vous avez changé de compte ou de boutique entre-temps : rien n’a été enregistré."));
    EXPECT_EQ(app.service.countRequests("POST /dettes"), 0);
}

TEST(Debts, ADebtIsNotedForAClientWhoIsCreatedOnTheWay) {
    DebtsApp app;
    app.beginDebt();
    // Return with the client still missing leads to that field instead of saving.
    app.press("Return");
    EXPECT_TRUE(app.focusIsOn("Client : ")) << "though the clients may still be loading";
    EXPECT_TRUE(app.shows("Client : Choisir un client"));
    app.press("Space");
    app.type("Nom ou téléphone…", "Penda Gueye");
    app.tap("Ajouter « Penda Gueye »");
    // One digit at the end is followed by "1 22" below, which makes "77 000 11 22", nine digits in
    // all.
    app.type("Téléphone", "77 000 1");
    // Typed after the number, so the focus is no longer on the telephone when the form is saved.
    // The later typing reaches the right field only if the refusal moves the focus back.
    app.type("Nom", "Penda Gueye");
    app.tap("Enregistrer le client");
    EXPECT_TRUE(app.shows("Ce numéro de téléphone est trop court."));
    app.type("1 22");  // the refused field has the focus
    app.tap("Enregistrer le client");
    EXPECT_TRUE(app.waitUntil([&] { return app.focusIsOn("Client : Penda Gueye"); }));
    app.tap("Enregistrer la créance");

    EXPECT_TRUE(app.shows("Créance enregistrée."));
    EXPECT_TRUE(app.shows("Penda Gueye")) << "at the top of the list";
    const Json body = app.service.lastRequest("POST /dettes").body;
    EXPECT_EQ(body["montant"], 40'000);
    // The debt hangs on the new client's id and not on a name typed freely.
    EXPECT_TRUE(body["client_id"].is_number());
    EXPECT_FALSE(body.contains("tiers_libre"));
}

TEST(Debts, WhoMayNotOpenTheClientsNamesWhoOwes) {
    DebtsApp app{logins::employee};
    // The rights are narrowed in the service's data after the app was built, so signing in again
    // is needed for them to apply.
    app.service.world().accountCalled(logins::employee.phone)->memberships.front().access = {"caisse"};
    app.signIn(logins::employee);
    app.beginDebt();
    app.tap("Enregistrer la créance");
    EXPECT_TRUE(app.shows("Indiquez qui vous doit."));
    app.type("Qui vous doit ?", "Oncle Baye");
    app.tap("Enregistrer la créance");
    app.tap("Oncle Baye");
    EXPECT_TRUE(app.shows("On vous doit 40 000 F…"));
    app.press("Escape");
    app.tap("Awa Diop");
    EXPECT_TRUE(app.shows("Annuler la dette"));
    EXPECT_TRUE(app.hides("Voir le client"));
    // Without the right to see clients the app must not even ask for them, neither for the form
    // nor for the debt's page.
    EXPECT_EQ(app.service.countRequests("GET /clients"), 0);
}

TEST(Debts, ASumThatIsOwedTheOtherWayIsOwedByAnother) {
    DebtsApp app;
    app.beginDebt();
    app.tap("Je dois");
    app.type("À qui devez-vous ?", "Oncle Baye");
    // Tapping the direction that is already chosen changes nothing.
    app.tap("Je dois");
    EXPECT_EQ(app.valueOf("À qui devez-vous ?"), "Oncle Baye");
    // A real change of direction, there and back, empties the name, since the other party isn't
    // the same person. The amount stays.
    app.tap("On me doit");
    app.tap("Je dois");
    EXPECT_EQ(app.valueOf("À qui devez-vous ?"), "");
    EXPECT_EQ(app.valueOf("Montant (FCFA)"), "40.000");
}

TEST(Debts, ADebtHalfTypedIsGivenUpAfterAQuestion) {
    DebtsApp app;
    app.beginDebt();
    app.tap("Retour");
    // "Annuler" here dismisses the question and keeps the draft; "Abandonner" below drops it.
    app.tap("Annuler");
    EXPECT_EQ(app.valueOf("Montant (FCFA)"), "40.000");
    app.tap("Retour");
    app.tap("Abandonner");
    EXPECT_TRUE(app.hides("Montant (FCFA)"));
    EXPECT_TRUE(app.shows("Position nette"));
}

TEST(Debts, ADebtHalfTypedOutlivesALookElsewhere) {
    DebtsApp app;
    app.beginDebt();
    // Tapped from within the section, the menu goes back to its list and the draft waits behind
    // "Nouvelle dette". Tapped from another section, as further down, it returns straight to the
    // form.
    app.tap("Dettes et créances");
    EXPECT_TRUE(app.shows("Position nette"));
    app.tap("Nouvelle dette");
    EXPECT_EQ(app.valueOf("Montant (FCFA)"), "40.000");
    app.tap("Tableau de bord");
    EXPECT_TRUE(app.hides("Montant (FCFA)"));
    app.tap("Dettes et créances");
    EXPECT_EQ(app.valueOf("Montant (FCFA)"), "40.000") << "where it was left";

    // The form is out of sight when signing out, so the question has to bring it back to show what
    // would be lost.
    app.tap("Clients");
    const auto signOut = [&app](const char* answer) {
        app.tap("Mon compte");
        app.tap("Se déconnecter");
        app.tap(answer);
    };
    signOut("Annuler");
    EXPECT_EQ(app.valueOf("Montant (FCFA)"), "40.000") << "what the question is about";
    signOut("Abandonner");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/connexion"; }));
}

TEST(Debts, ADebtThatIsRefusedWhileOneLooksElsewhereIsToldThere) {
    DebtsApp app;
    app.beginDebt();
    app.tap("Je dois");
    app.type("À qui devez-vous ?", QString{151, 'A'});  // more than the service takes
    // The refusal has to come after the user has gone to another page.
    app.service.holdBack("POST /dettes");
    app.tap("Enregistrer la dette");
    app.tap("Clients");
    app.service.letGo();
    EXPECT_TRUE(app.shows("La dette n’a pas été enregistrée."));
    app.tap("Dettes et créances");
    EXPECT_EQ(app.valueOf("Montant (FCFA)"), "40.000");
}

TEST(Debts, AnotherOneIsTypedWhileTheFirstIsBeingSaved) {
    DebtsApp app;
    app.beginDebt();
    app.tap("Je dois");
    app.type("À qui devez-vous ?", "Modou");
    app.service.holdBack("POST /dettes");
    app.tap("Enregistrer la dette");
    app.tap("Clients");
    app.tap("Dettes et créances");
    // A new draft begins while the first debt is still under way; the success of the first must
    // not clear it.
    app.type("Montant (FCFA)", "7000");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Dette enregistrée."));
    EXPECT_EQ(app.valueOf("Montant (FCFA)"), "7.000");
}

TEST(Debts, TheSearchReachesDebtsThatAreNotLoadedYet) {
    DebtsApp app;
    // Changed before the page is opened. Without a client the debt goes by its free name, which
    // the search then has to find.
    server::Debt& oldest = app.service.world().shops.front().debts.front();
    oldest.client.reset();
    oldest.party = "Oncle Baye";
    app.open("/dettes");
    app.type("Nom du client ou du fournisseur…", "oncle b");
    EXPECT_TRUE(app.shows("Rien trouvé pour l’instant"));
    // Typing searches only what is loaded; more is fetched once the user asks for it.
    EXPECT_EQ(app.service.countRequests("GET /dettes"), 1);
    app.tap("Chercher plus loin");
    EXPECT_TRUE(app.shows("Oncle Baye"));
    app.type("Nom du client ou du fournisseur…", "personne");
    EXPECT_TRUE(app.shows("Aucun résultat"));
    // One page from opening the list and three from searching further. The second search finds
    // everything loaded already, so it can say for certain that nothing matches.
    EXPECT_EQ(app.service.countRequests("GET /dettes"), 4) << "each page once";
}

TEST(Debts, ASearchThatIsCutShortDoesNotSayThatNothingMatches) {
    DebtsApp app;
    app.open("/dettes");
    EXPECT_TRUE(app.shows("Awa Diop"));
    app.service.failWith(503);
    app.type("Nom du client ou du fournisseur…", "personne");
    app.tap("Chercher plus loin");
    EXPECT_TRUE(app.shows("Réessayer"));
    // With pages still unread the app can't know that there is no match, so it offers to try again
    // instead.
    EXPECT_TRUE(app.hides("Aucun résultat"));
    app.service.behave();
    app.tap("Réessayer");
    EXPECT_TRUE(app.shows("Aucun résultat"));
}

TEST(Clients, AFileLeadsToEverythingAClientOwes) {
    DebtsApp app;
    app.open("/clients");
    app.type("Chercher un nom ou un numéro…", "awa");
    EXPECT_TRUE(app.hides("Adama Coly"));
    app.tap("Awa Diop");
    app.tap("Modifier");
    app.type("Nom", "Awa Diop Fall");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Awa Diop Fall"));

    app.tap("Encaisser");
    app.tap("Tout le reste");
    app.tap("Oui, déjà compté");
    app.tap("Enregistrer le règlement");
    EXPECT_TRUE(app.shows("Rien en cours : ce client ne vous doit rien."));

    // Begun from the file, the debt has its client already and none has to be chosen.
    app.tap("Noter : Dettes en cours");
    app.type("Montant (FCFA)", "12000");
    app.tap("Enregistrer la créance");
    EXPECT_TRUE(app.shows("12 000 F"));
    app.open("/dettes");
    EXPECT_TRUE(app.shows("Awa Diop Fall")) << "under the new name";
}

TEST(Clients, AnEditBegunRightAfterAnotherStartsFromWhatThatSaved) {
    DebtsApp app;
    app.open("/clients");
    app.tap("Awa Diop");
    app.tap("Modifier");
    app.type("Téléphone", "77 999 88 77");
    app.tap("Enregistrer");
    app.sent("PUT /clients");
    // The file can't be read again from here on, so the number in the second edit can't come from
    // a fresh reading. It must come from the save itself.
    app.service.holdBack("GET /clients");
    EXPECT_TRUE(app.hides("Enregistrement…"));
    app.tap("Modifier");
    EXPECT_EQ(app.valueOf("Téléphone"), "779998877");
}

TEST(Clients, AFileThatIsLeftLosesNothingTypedAndLoadsNothing) {
    DebtsApp app;
    app.open("/clients");
    app.tap("Awa Diop");
    app.tap("Noter : Dettes en cours");
    app.type("Montant (FCFA)", "12000");
    app.tap("Dettes et créances");
    // Cancelling the debt below changes what the file and the clients list would show, but both
    // are out of sight, so this count must stay the same.
    const int loadedBefore = app.service.countRequests("GET /clients");
    app.tap("Awa Diop");
    app.tap("Annuler la dette");
    app.tap("Annuler la dette");
    EXPECT_TRUE(app.shows("Dette annulée."));
    // A reading still under way would otherwise be missed by the count.
    EXPECT_TRUE(app.waitForAnswers());
    EXPECT_EQ(app.service.countRequests("GET /clients"), loadedBefore) << "nobody can see them";

    app.tap("Clients");
    EXPECT_EQ(app.valueOf("Montant (FCFA)"), "12.000");
    // The first tap came back to the draft; this one leaves it for the list and therefore asks.
    app.tap("Clients");
    app.tap("Abandonner");
    EXPECT_TRUE(app.shows("Adama Coly"));
}

TEST(Clients, ADebtOpensFromTheFile) {
    DebtsApp app;
    app.open("/clients");
    app.tap("Awa Diop");
    app.tap("Échéance …");
    EXPECT_TRUE(app.shows("Rappel WhatsApp"));
    EXPECT_TRUE(app.shows("Aucun versement pour le moment."));
}

TEST(Clients, WhoKeepsNoAccountsSeesDebtsButChangesNone) {
    DebtsApp app{logins::employee};
    app.open("/clients");
    app.tap("Adama Coly");
    // Seen first, so that the missing buttons below aren't just a page that hasn't loaded.
    EXPECT_TRUE(app.shows("En retard"));
    EXPECT_TRUE(app.hides("Encaisser"));
    EXPECT_TRUE(app.hides("Noter"));
}
