/*
 * Checks the forms by which goods enter a depot, leave it or are counted, from the first scan to
 * what the service has recorded. A test opens a form, types, scans and taps as a person would, and
 * then looks at the shop's data in the local service and at the number of requests it received. In
 * between the service can be slow, silent, broken or cut off, since many of the rules kept here
 * concern numbers, prices and entries that must be neither lost nor recorded twice.
 */
#include "app/core/openers.h"
#include "app/kit/text_format.h"
#include "app/shop/services/stock_entry_queue.h"
#include "app/shop/stock/intake_form.h"
#include "app/shop/stock/pages.h"
#include "tests/app/shop/sheets_app.h"
#include "tests/service/goods.h"

namespace {

// openForm returns once the form is on the screen, and isDone waits for its outcome. The other
// helpers read the service's own data, so they show what was recorded and not what the app
// believes.
struct IntakeApp : SheetsApp {
    void openForm(IntakeStart begin = {}) {
        begin.stockId = depot();
        start(keep(openStockIntakeForm(page, begin), &isRecorded));
        EXPECT_TRUE(shows("Motif"));
    }
    // False both when no result comes in time and when the form was left without recording.
    bool isDone() {
        return waitUntil([this] { return isRecorded.has_value(); }) && *isRecorded;
    }

    qint64 depot() { return shop().depots.front().id; }
    ProduitModel product(const QString& name) {
        return {.id = model(name).id, .nom = name, .suiviImei = model(name).hasImei};
    }
    int quantity(const QString& name) { return shop().quantity(server::itemOf(shop(), depot(), model(name).id)); }

    const server::Device* deviceWith(const QString& number) {
        const auto found = std::ranges::find(shop().devices, number, &server::Device::imei);
        return found == shop().devices.end() ? nullptr : &*found;
    }

    // Empty while the first form is open. A test that awaits a second one empties it before, or
    // isDone would return the old result at once.
    std::optional<bool> isRecorded;
};

// The last digit of an IMEI is a check digit over the others, so changing it alone makes the
// number wrong: 7 becomes 0, and 0 becomes 1. The number may not be empty.
QString misread(QString number) {
    number.back() = number.back() == '0' ? '1' : '0';
    return number;
}

}  // namespace

TEST(StockIntake, ABoxOfPhonesOfThreeModelsIsScannedIn) {
    IntakeApp app;
    // A second Oriva 13 that differs in storage and has an id of its own. The number of such a
    // phone leads to the name but not to one of the two products, so somebody has to choose.
    server::Product larger = app.model("Oriva 13");
    larger.id = app.shop().newId();
    larger.storage = 256;
    app.shop().products.push_back(larger);
    const struct {
        const char* name;
        server::Id product;
    } models[]{
        {"Kalyo K15", app.model("Kalyo K15").id}, {"Oriva 13", larger.id}, {"Velto V50", app.model("Velto V50").id}};

    app.openForm({.goods = Rayon::telephone});
    app.scan("SF9FXK1ABCD12");  // stands on the first box, above the IMEI
    EXPECT_TRUE(app.shows("C’est un numéro de série : scannez l’IMEI, sur la même boîte."));
    app.type("Commencez par scanner un appareil", "kalyo15");  // is no number of a phone, and gives way to the scan
    for (const auto& [name, product] : models)
        for (int i = 0; i < 10; ++i) {
            app.scan(app.newNumber(name, i));
            // The choice comes after the fourth of ten phones. It must hold for the four already
            // scanned and for the six to come, as the check of the product below demands.
            if (i == 3 && product == larger.id) app.tap("256 Go");  // once, when there is a moment
        }
    // By now the line in work is the one of the Velto V50. The phone still has to join the ten of
    // its own model, which makes 11.
    app.scan(app.newNumber("Kalyo K15", 10));  // it lay with the others
    EXPECT_TRUE(app.shows("11 / 11"));
    EXPECT_TRUE(app.shows("Prix d’achat à taper")) << "of the models that are folded away";
    app.type("Fournisseur", "Grossiste de Sandaga");
    app.tap("Enregistrer 3 modèles");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.service.countRequests("POST /stocks"), 3);
    for (const auto& [name, product] : models)
        for (int i = 0; i < 10; ++i) {
            const server::Device* device = app.deviceWith(app.newNumber(name, i));
            ASSERT_TRUE(device) << name << i;
            EXPECT_EQ(device->product, product);
            EXPECT_EQ(device->supplier, "Grossiste de Sandaga");
        }
}

TEST(StockIntake, AWrongNumberIsRefusedOnItsRowAndTheOthersStay) {
    IntakeApp app;
    const QString good = app.newNumber("Kalyo K15", 1), other = app.newNumber("Kalyo K15", 2);
    const QString inStock = app.device("en_stock").imei;
    app.openForm({.product = app.product("Kalyo K15")});
    app.scan(good);
    EXPECT_TRUE(app.shows("1 / 1"));
    app.tap("Un autre");
    app.type(misread(other));
    EXPECT_TRUE(app.shows("Ce numéro est mal lu…"));
    // Scanned twice, a phone is just answered with a word and gets no row: the next one added
    // below is the third. Typed twice, it keeps its row, which then has to be put right.
    app.scan(good);
    EXPECT_TRUE(app.shows("Déjà scanné"));
    app.tap("Un autre");
    app.type(inStock);
    EXPECT_TRUE(app.shows("Déjà dans votre stock."));
    EXPECT_TRUE(app.shows("1 / 3"));
    // The same number gets another answer once the phone is lost: it is to be put back in stock
    // and not entered again. Typing it anew makes the form check it again.
    app.device("en_stock").state = "perdu";
    app.type("Appareil 3 sur 3", inStock);
    EXPECT_TRUE(app.shows("Vous l’avez déjà : remettez-le en stock sur sa fiche."));
    app.tap("Un autre");
    app.type(good);
    EXPECT_TRUE(app.shows("Ce numéro est saisi deux fois."));
    // Rows 2, 3 and 4 are wrong now, and the first of them is named. Correcting it leads to the
    // next, and nothing is sent while one is left.
    app.tap("Enregistrer l’entrée");
    EXPECT_TRUE(app.shows("Appareil 2 : Ce numéro est mal lu…"));
    app.scan(other);  // replaces it
    EXPECT_TRUE(app.hides("Appareil 2 : Ce numéro est mal lu…"));
    app.tap("Enregistrer l’entrée");
    EXPECT_TRUE(app.shows("Appareil 3 : Vous l’avez déjà…"));
    EXPECT_EQ(app.service.countRequests("POST /stocks"), 0);
    // From the bottom up: without row 3 the fourth would be called the third.
    app.tap("Retirer l’appareil 4");
    app.tap("Retirer l’appareil 3");
    app.tap("Enregistrer l’entrée");
    ASSERT_TRUE(app.isDone());
    EXPECT_TRUE(app.deviceWith(good) && app.deviceWith(other));
}

TEST(StockIntake, ADeliveryOfFortyPhonesIsOneEntryWithOnePrice) {
    IntakeApp app;
    const int before = app.quantity("Kalyo K15");
    app.openForm({.product = app.product("Kalyo K15")});
    app.type("Prix d’achat (FCFA)", "70000");
    app.type("Quantité", "40");
    for (int i = 0; i < 39; ++i) app.scan(app.newNumber("Kalyo K15", i));
    EXPECT_TRUE(app.shows("1 sans numéro"));
    const QString inStock = app.device("en_stock").imei;
    // Row 39 held a good number and loses it to one that is in stock. The scan that follows must
    // fill row 40, the one still empty, and leave row 39 to be corrected by hand.
    app.type("Appareil 39 sur 40", inStock);  // the last one is in sight
    EXPECT_TRUE(app.shows("Déjà dans votre stock."));
    app.scan(app.newNumber("Kalyo K15", 39));
    app.tap("Enregistrer l’entrée");
    EXPECT_TRUE(app.shows("Appareil 39 : Déjà dans votre stock."));
    app.type("Appareil 39 sur 40", app.newNumber("Kalyo K15", 38));
    app.tap("Enregistrer l’entrée");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.quantity("Kalyo K15"), before + 40);
    EXPECT_EQ(app.service.countRequests("POST /stocks"), 1);
    for (int i = 0; i < 40; ++i) EXPECT_EQ(app.deviceWith(app.newNumber("Kalyo K15", i))->cost, 70'000);
}

TEST(StockIntake, WhatStandsOnTheScreenIsSentAfterARowIsGone) {
    IntakeApp app;
    app.openForm({.product = app.product("Kalyo K15")});
    app.type("Quantité", "2");
    app.type("Prix de l’appareil 1", "70000");
    app.type("Prix de l’appareil 2", "65000");
    app.type("Appareil 2 sur 2", app.newNumber("Kalyo K15", 1));
    app.tap("Retirer l’appareil 1");
    // With one row left, its own 65 000 becomes the price of the line. The 64 000 typed there must
    // then replace it, and no hidden price of the row may win when the entry is sent.
    EXPECT_EQ(app.valueOf("Prix d’achat (FCFA)"), "65.000");
    app.type("Prix d’achat (FCFA)", "64000");
    app.tap("Enregistrer l’entrée");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.deviceWith(app.newNumber("Kalyo K15", 1))->cost, 64'000);
}

TEST(StockIntake, AScanGoesToTheLineInWorkAndWhatNobodyKnowsIsAskedAbout) {
    IntakeApp app;
    server::Product larger = app.model("Oriva 13");
    larger.id = app.shop().newId();
    larger.storage = 256;
    app.shop().products.push_back(larger);
    app.openForm({.product = app.product("Oriva 13")});
    app.scan(app.newNumber("Oriva 13", 1));
    app.tap("Autre modèle");
    app.scan(app.newNumber("Oriva 13", 2));
    app.tap("256 Go");
    // By its name number 3 would fit both lines. It goes to the line in work, the one of 256 Go,
    // so the product of this phone is the larger.
    app.scan(app.newNumber("Oriva 13", 3));
    EXPECT_TRUE(app.shows("2 / 2"));
    EXPECT_TRUE(app.hides("Déjà scanné"));
    app.scan("SF9FXK1ABCD12");  // stands on the same box
    EXPECT_TRUE(app.shows("C’est un numéro de série : scannez l’IMEI, sur la même boîte."));
    EXPECT_TRUE(app.shows("2 / 2"));
    app.scan("356938035643809");
    EXPECT_TRUE(app.shows("Numéro inconnu de Tolvi…"));
    app.press("Return, Return");
    EXPECT_TRUE(app.shows("Choisir un modèle"));
    app.press("Escape");
    app.tap("Enregistrer 3 modèles");
    EXPECT_TRUE(app.shows("Choisissez le modèle concerné."));
    EXPECT_TRUE(app.focusIsOn("Modèle : "));
    app.tap("Retirer le modèle 3");
    app.tap("Enregistrer 2 modèles");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.deviceWith(app.newNumber("Oriva 13", 3))->product, larger.id);
}

TEST(StockIntake, EachModelThatIsMissingIsToldAtOnce) {
    IntakeApp app;
    app.openForm();
    app.tap("Autre modèle");
    app.tap("Enregistrer 2 modèles");
    EXPECT_TRUE(app.shows("Choisissez le modèle concerné."));
    // One such text is enough for the line above, so the count proves that both lines have theirs.
    EXPECT_EQ(app.texts().count("Choisissez le modèle concerné."), 2);
}

TEST(StockIntake, TabletsScannedBeforeTheirModelIsChosenAllStay) {
    IntakeApp app;
    app.openForm();
    // The leading S is no part of the serial number: it is dropped, and F9FXK1ABCD12 is stored.
    // Opened without a product or a Rayon, the form takes serial numbers, which it refused for
    // phones in the first test.
    for (const char* number : {"SF9FXK1ABCD12", "SF9FXK1ABCD13", "SF9FXK1ABCD14"}) app.scan(number);
    EXPECT_TRUE(app.shows("F9FXK1ABCD14"));
    app.tap("Modèle : Choisir un modèle");
    app.type("tablette neuve");
    app.tap("Ajouter « tablette neuve »");
    EXPECT_TRUE(app.shows("3 / 3"));
    app.tap("Enregistrer l’entrée");
    ASSERT_TRUE(app.isDone());
    EXPECT_TRUE(app.deviceWith("F9FXK1ABCD12") && app.deviceWith("F9FXK1ABCD14"));
}

TEST(StockIntake, WhoeverHasASilentLineGoesOnAndNothingComesInTwice) {
    ManualClock clock;
    IntakeApp app;
    const int before = app.quantity("Kalyo K15");
    app.openForm();
    app.scan(app.newNumber("Kalyo K15", 1));
    app.scan(app.newNumber("Velto V1", 1));
    EXPECT_TRUE(app.shows("Enregistrer 2 modèles"));
    app.service.holdBack("POST /stocks");  // they arrive, and nobody hears of it
    app.tap("Enregistrer 2 modèles");
    app.sent("POST /stocks");
    clock.advance(9s);
    EXPECT_TRUE(app.shows("Tolvi termine l’envoi dès que la connexion le permet."));
    app.service.behave();
    app.pass(clock, 60s);
    resultOf(sendPendingEntries(app.providers()));
    EXPECT_TRUE(resultOf(app.providers().load(pendingEntriesProvider)).empty());
    EXPECT_EQ(app.quantity("Kalyo K15"), before + 1);
    // Two models, two requests: the retry has to see that an entry has arrived, and must not post
    // it again.
    EXPECT_EQ(app.service.countRequests("POST /stocks"), 2);
}

TEST(StockIntake, NumbersAreNoLongerLookedUpOnceTheirEntryIsSaved) {
    IntakeApp app;
    app.openForm({.product = app.product("Kalyo K15")});
    app.service.holdBack("GET /imeis/verifier");
    for (int i = 0; i < 5; ++i) app.scan(app.newNumber("Kalyo K15", i));
    app.tap("Enregistrer l’entrée");
    ASSERT_TRUE(app.isDone());
    app.service.letGo();
    EXPECT_TRUE(app.waitForAnswers());
    // Five numbers were scanned and two look-ups went out; the three still waiting for their turn
    // are dropped with the form. Saving did not wait for them either, as the answers were held
    // back until it was done.
    EXPECT_EQ(app.service.countRequests("GET /imeis/verifier"), 2);
}

TEST(StockIntake, APressWaitsForTheModelOfTheScannedPhone) {
    IntakeApp app;
    app.openForm();
    app.service.holdBack("GET /catalogue/depuis-imei");
    app.scan(app.newNumber("Kalyo K15", 1));
    EXPECT_TRUE(app.shows("Recherche du modèle…"));
    // The press comes before the model is known. It is kept and carried out when the answer
    // arrives, so nobody has to press again.
    app.tap("Enregistrer l’entrée");
    EXPECT_TRUE(app.shows("Enregistrement…"));
    app.service.letGo();
    ASSERT_TRUE(app.isDone());
    EXPECT_TRUE(app.deviceWith(app.newNumber("Kalyo K15", 1)));
}

TEST(StockIntake, ALateModelTakesTheFocusFromNoPrice) {
    IntakeApp app;
    app.openForm({.product = app.product("Kalyo K15")});
    app.service.holdBack("GET /catalogue/depuis-imei");
    // The answer for this phone comes in the middle of a price. A new line is then added, but the
    // focus stays, so 78 and 000 end up in one field as 78 000.
    app.scan(app.newNumber("Velto V1", 1));
    app.type("Prix d’achat (FCFA)", "78");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Enregistrer 2 modèles"));
    app.type("000");
    EXPECT_EQ(app.valueOf("Prix d’achat (FCFA)"), "78.000");
}

TEST(StockIntake, APriceThatAClickHasCalledOffIsAskedForAgain) {
    const std::pair<const char*, const char*> models[] = {
        {"Velto V1", "Velto V1 32 Go : Indiquez le prix, ou enregistrez sans lui."},
        {"Kalyo K15", "Vérifiez le prix de chaque téléphone, puis enregistrez."}};  // as the first one
    // Both phones are scanned and priced while no model is known. The press on Enregistrer calls
    // the last price off, so the form asks instead of saving. With two models it can name the line
    // that lacks a price; with one, the phones share a line and the price of each is to be
    // checked.
    for (const auto& [model, question] : models) {
        IntakeApp app;
        app.openForm();
        app.service.holdBack("GET /catalogue/depuis-imei");
        app.scan(app.newNumber("Kalyo K15", 1));
        app.type("75000");
        const QString number = app.newNumber(model, 2);
        app.scan(number);
        app.type("33000");
        app.tap("Enregistrer l’entrée");
        app.service.letGo();
        EXPECT_TRUE(app.shows(question));
        // Typed without naming a field: the question has to leave the focus on the price of the
        // second phone, whose cost is then 33 000 and not the 75 000 of the first.
        app.type("33000");
        app.tap("Enregistrer…");
        ASSERT_TRUE(app.isDone()) << model;
        EXPECT_EQ(app.deviceWith(number)->cost, 33'000);
    }
}

TEST(StockIntake, ADigitTypedRightBeforeTheModelComesIsThePrices) {
    IntakeApp app;
    app.openForm();
    app.service.holdBack("GET /catalogue/depuis-imei");
    app.type("Commencez par scanner un appareil", app.newNumber("Kalyo K15", 1));
    // The number is complete, so this digit can no longer belong to it. It has to be kept for the
    // price until the model is there, where 7 and 5000 make 75 000.
    app.type("7");
    app.service.letGo();
    EXPECT_TRUE(app.shows("1 / 1"));
    app.type("5000");
    EXPECT_EQ(app.valueOf("Prix d’achat (FCFA)"), "75.000");
}

TEST(StockIntake, TwoTapsOnASlowLineOpenOneForm) {
    ShopApp app;
    app.open("/stock");
    EXPECT_TRUE(app.waitForAnswers());
    app.service.holdBack("GET /stocks");
    // Makes the page load its stock anew while the answer is held back, so both taps fall into the
    // wait. Escape closes one form; a second one would still be there.
    app.providers().invalidate(stocksProvider);
    app.tap("Entrée");
    app.tapAgain();
    app.service.letGo();
    EXPECT_TRUE(app.shows("Que voulez-vous entrer ?"));
    app.press("Escape");
    EXPECT_TRUE(app.hides("Que voulez-vous entrer ?"));
}

TEST(StockIntake, AModelBeyondTheLoadedCatalogueIsFound) {
    IntakeApp app;
    auto& products = app.shop().products;
    const server::Product usual = products.front();
    for (int i = 0; i < 3'000; ++i) {
        products.insert(products.begin(), usual);
        products.front().id = app.shop().newId();
    }
    app.service.answerSlowly(100ms, "GET /catalogue/produits");
    app.openForm();
    app.tap("Modèle : Choisir un modèle");
    app.type("Kalyo K15");
    app.tap("Kalyo K15 KK-15 128 Go…");
    EXPECT_TRUE(app.shows("Modèle : Kalyo K15 KK-15 128 Go"));
    // Each answer takes 100 ms, and the models that were there stand 3 000 places further back.
    // The search has to ask the service for the name instead of loading the list to its end.
    EXPECT_LT(app.service.countRequests("GET /catalogue/produits"), 20) << "nobody waits for all of it";
}

TEST(StockIntake, AModelThatNoLineLedToIsAskedForAgainByEnterOrAnotherScan) {
    for (const bool isScanned : {false, true}) {
        IntakeApp app;
        const QString number = app.newNumber("Kalyo K15", 1);
        app.openForm();
        app.service.dropConnection();
        isScanned ? app.scan(number) : app.type("Commencez par scanner un appareil", number);
        EXPECT_TRUE(
            app.shows("Pas de réseau : le modèle ne peut pas être reconnu. Choisissez-le ci-dessous, le numéro scanné "
                      "est gardé."));
        app.service.behave();
        // The number is already in the form, and still this must not count as a double scan: it is
        // the way to ask for the model once more.
        isScanned ? app.scan(number) : app.press("Return");
        EXPECT_TRUE(app.shows("Kalyo K15 128 Go"));
        EXPECT_TRUE(app.hides("Déjà scanné"));
    }
}

TEST(StockIntake, APhoneThatIsCheckedAndAddedIsToldToBeInStock) {
    IntakeApp app;
    app.resize({420, 1400});
    app.show(inWindow(DeviceVerificationScreen{app.newNumber("Kalyo K15", 1)}, false));
    EXPECT_TRUE(app.shows("Kalyo · Kalyo K15"));
    app.tap("Ajouter à mon stock");
    app.tap("Enregistrer l’entrée");
    // The page was loaded before the phone was entered, so it has to ask again to name the new
    // holder.
    EXPECT_TRUE(app.shows("Détenteur : Jamm Mobile (vous)"));
    EXPECT_TRUE(app.hides("Ajouter à mon stock"));
}

TEST(StockIntake, APriceIsTypedRightAfterTheScan) {
    IntakeApp app;
    app.openForm();
    app.scan(app.newNumber("Kalyo K15", 1));
    app.type("75000");
    app.scan(app.newNumber("Kalyo K15", 2));
    app.type("80000");
    app.scan(app.newNumber("Kalyo K15", 3));
    // The second phone has its own 80 000, while the third takes the price of the line and not the
    // last one typed.
    EXPECT_EQ(app.valueOf("Prix de l’appareil 2"), "80.000");
    EXPECT_EQ(app.valueOf("Prix de l’appareil 3"), "75.000");
    EXPECT_EQ(app.valueOf("Prix d’achat (FCFA)"), "75.000");
}

TEST(StockIntake, EnterLeadsFromAScanToTheModelThatNobodyKnows) {
    IntakeApp app;
    app.openForm();
    app.scan("356938035643809");
    app.press("Return");
    app.type("Kalyo K99");
    app.tap("Ajouter « Kalyo K99 »");
    EXPECT_TRUE(app.shows("1 / 1"));
    app.type("Appareil 1 sur 1", "356938035643809kalyo");
    EXPECT_EQ(app.valueOf("Appareil 1 sur 1"), "356938035643809");
}

TEST(StockIntake, EnterLeadsFromASerialNumberToTheModel) {
    IntakeApp app;
    app.openForm();
    app.type("Commencez par scanner un appareil", "R52X123ABC");
    app.press("Return");
    EXPECT_TRUE(app.focusIsOn("Modèle : "));
}

TEST(StockIntake, EnterPassesNoPriceBy) {
    IntakeApp app;
    app.openForm({.product = app.product("Kalyo K15")});
    app.type("Appareil 1 sur 1", app.newNumber("Kalyo K15", 1));
    // After both presses the focus is still on the empty price, or the 75 000 would land in
    // another field.
    app.press("Return, Return");
    app.type("75000");
    app.press("Return");  // past the number, which is there
    EXPECT_TRUE(app.focusIsOn("Fournisseur"));
    EXPECT_EQ(app.valueOf("Prix d’achat (FCFA)"), "75.000");
}

TEST(StockIntake, PricesAndSharedCostsReachEveryDevice) {
    IntakeApp app;
    app.openForm({.product = app.product("Kalyo K15")});
    app.type("Quantité", "3");
    app.type("Prix d’achat (FCFA)", "70000");  // it stays where it was, or its price would be typed as a quantity
    EXPECT_EQ(app.valueOf("Prix de l’appareil 3"), "70.000");
    app.type("Prix de l’appareil 2", "65000");
    // The first phone's price is that of the line: it changes the third phone, which has none of
    // its own, and leaves the second at its 65 000.
    app.type("Prix de l’appareil 1", "80000");
    EXPECT_EQ(app.valueOf("Prix de l’appareil 2"), "65.000");
    EXPECT_EQ(app.valueOf("Prix de l’appareil 3"), "80.000");
    app.tap("Livraison, réparation");
    app.type("Livraison", "3000");
    EXPECT_TRUE(app.shows("Partagé sur 3 appareils : +1 000 F chacun"));
    for (int i = 1; i <= 3; ++i) app.type(QString{"Appareil %1 sur 3"}.arg(i), app.newNumber("Kalyo K15", i));
    app.type("Quantité", "1");
    app.type("Quantité", "3");  // what was typed comes back
    app.type("Motif", "Arrivage");
    app.tap("Enregistrer l’entrée");
    ASSERT_TRUE(app.isDone());
    // Each phone carries its share of the delivery: 3 000 over 3 is 1 000, which makes 66 000 of
    // 65 000 and 81 000 of 80 000.
    EXPECT_EQ(app.deviceWith(app.newNumber("Kalyo K15", 2))->cost, 66'000);
    EXPECT_EQ(app.deviceWith(app.newNumber("Kalyo K15", 3))->cost, 81'000);
    EXPECT_EQ(app.shop().movements.back().reason, "Arrivage · Livraison " + formatMoney(3'000) + " comprise");
}

TEST(StockIntake, WhatTheServiceRefusesStaysAndWhatIsRecordedIsTold) {
    IntakeApp app;
    const server::Device known = app.device("en_stock");
    const QString name = server::find(app.shop().products, known.product)->name;
    app.service.failWith(500, "GET /imeis/verifier");  // nobody warns beforehand
    app.openForm();
    app.scan(app.newNumber("Velto V1", 1));
    app.scan(known.imei);
    app.tap("Enregistrer 2 modèles");
    EXPECT_TRUE(app.shows("… : L’appareil " + known.imei + " est déjà dans votre stock.\nDéjà enregistré : Velto V1…"));
    EXPECT_TRUE(app.shows("L’appareil " + known.imei + " est déjà dans votre stock."));
    app.type("Appareil 1 sur 1", app.newNumber(name, 2));
    app.tap("Enregistrer l’entrée");
    ASSERT_TRUE(app.isDone());
    // The recorded model, the refused one and its second try: what was in is not sent again.
    EXPECT_EQ(app.service.countRequests("POST /stocks"), 3);
}

TEST(StockIntake, AnEntryWhoseAnswerWasLostIsRecordedOnce) {
    IntakeApp app;
    const int before = app.quantity("Kalyo K15");
    app.openForm({.product = app.product("Kalyo K15")});
    app.scan(app.newNumber("Kalyo K15", 1));
    app.service.cutAnswer("POST /stocks", 1);
    app.tap("Enregistrer l’entrée");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.quantity("Kalyo K15"), before + 1);
    // The entry arrived and its answer did not. The form has to find out that it is recorded,
    // since a second request could count the phone twice.
    EXPECT_EQ(app.service.countRequests("POST /stocks"), 1);
}

TEST(StockIntake, PhonesEnterWithoutTheirNumbersWhenThereIsNoTime) {
    IntakeApp app;
    const int before = app.quantity("Kalyo K15");
    app.openForm({.product = app.product("Kalyo K15")});
    app.type("Quantité", "4");
    app.type("Appareil 2 sur 4", app.newNumber("Kalyo K15", 1));
    app.tap("Enregistrer l’entrée");
    EXPECT_TRUE(app.shows("Appareil 1 : Scannez ou tapez le numéro…"));
    // Allows empty rows from now on, but closes nothing: numbers can still be scanned, and the
    // phones without one count in the quantity.
    app.tap("Compléter les IMEI plus tard");
    EXPECT_TRUE(app.hides("Appareil 1 : Scannez ou tapez le numéro…"));
    EXPECT_TRUE(app.shows("3 sans numéro"));
    app.scan(app.newNumber("Kalyo K15", 2));  // there is time for one more
    EXPECT_TRUE(app.shows("2 sans numéro"));
    app.tap("Enregistrer sans IMEI");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.quantity("Kalyo K15"), before + 4);
    EXPECT_TRUE(app.deviceWith(app.newNumber("Kalyo K15", 1)) && app.deviceWith(app.newNumber("Kalyo K15", 2)));
}

TEST(StockIntake, GoodsLeaveAndAreCounted) {
    IntakeApp app;
    const QString cable = "Câble USB-C 1 m";
    app.model(cable);
    server::itemOf(app.shop(), app.depot(), app.model(cable).id).pieces = 10;
    app.openForm({.kind = SensMouvement::sortir, .product = app.product(cable)});
    app.type("Quantité sortie", "40");
    app.tap("Enregistrer la sortie");
    EXPECT_TRUE(app.shows("Il n’en reste que 10 en stock."));
    app.type("Quantité sortie", "4");
    app.tap("Enregistrer la sortie");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.quantity(cable), 6);

    app.isRecorded.reset();
    app.openForm({.kind = SensMouvement::ajuster, .product = app.product(cable)});
    // The presses lead through the form to its end, where an empty count is refused. A typed 0 is
    // a count like another and empties the stock.
    app.press("Return, Return, Return");
    EXPECT_TRUE(app.shows("Combien y en a-t-il ?")) << "nothing is counted by itself";
    app.type("Quantité comptée", "0");
    app.press("Return, Return");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.quantity(cable), 0);
}

TEST(StockIntake, WhoeverCountsIsToldWhatOthersHaveSoldMeanwhile) {
    IntakeApp app;
    const QString cable = "Câble USB-C 1 m";
    int& pieces = server::itemOf(app.shop(), app.depot(), app.model(cable).id).pieces = 40;
    app.openForm({.kind = SensMouvement::ajuster, .product = app.product(cable)});
    // The form must have learnt the 40 first, since it compares that with what is there when the
    // count is recorded.
    EXPECT_TRUE(app.waitForAnswers());
    pieces = 38;
    app.type("Quantité comptée", "37");
    app.tap("Enregistrer le comptage");
    EXPECT_TRUE(app.shows("Il y en avait 40 quand vous avez commencé, il y en a 38 maintenant. …"));
    app.tap("Corriger");
    app.type("35");  // replaces it
    // The 38 has been told, so this time the count goes through. It sets the stock to 35 and is
    // not taken off it.
    app.tap("Enregistrer le comptage");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.quantity(cable), 35);
}

TEST(StockIntake, ACountWhoseAnswerWasLostIsKnownAndMayBeRecorded) {
    IntakeApp app;
    const QString cable = "Câble USB-C 1 m";
    int& pieces = server::itemOf(app.shop(), app.depot(), app.model(cable).id).pieces = 40;
    app.openForm({.kind = SensMouvement::ajuster, .product = app.product(cable)});
    EXPECT_TRUE(app.waitForAnswers());
    app.type("Quantité comptée", "37");
    app.service.dropConnection("POST");
    app.loseLineAfter("POST", [&] { app.tap("Enregistrer le comptage"); });
    // Without an answer the form cannot know whether the 37 was recorded. The 36 set below is that
    // count less one sale, and as it differs from the 40 the form started with, the next try asks
    // first.
    EXPECT_TRUE(app.shows("…on ne sait pas encore si c’est enregistré…"));
    app.service.behave();
    pieces = 36;  // it has arrived, and one was sold since
    app.type("Quantité comptée", "35");
    app.tap("Enregistrer le comptage");
    EXPECT_TRUE(app.shows("Il y en avait 40 quand vous avez commencé, il y en a 36 maintenant. …"));
    app.tap("Corriger");
    app.press("Escape");
    EXPECT_TRUE(app.shows("…c’est peut-être déjà enregistré…"));
}

TEST(StockIntake, AnImeiIsNoQuantity) {
    IntakeApp app;
    const QString number = app.newNumber("Kalyo K15", 1);
    app.openForm({.product = app.product("Kalyo K15")});
    EXPECT_TRUE(app.focusIsOn("Appareil 1 sur 1"));
    app.type("Quantité", number);
    app.tap("Enregistrer l’entrée");
    EXPECT_TRUE(app.shows("Ce nombre est trop grand."));
    // There are two limits: the whole number is refused outright, while six digits could be meant
    // and are asked about.
    app.type("Quantité", number.left(6));
    app.tap("Enregistrer l’entrée");
    EXPECT_TRUE(app.shows("Vraiment … pièces ?"));
    app.tap("Corriger");
    app.type("2");
    app.tap("Compléter les IMEI plus tard");
    app.tap("Enregistrer sans IMEI");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.shop().movements.back().quantity, 2);
}

TEST(ArticleEntry, AnArticleTheDepotHadBeforeBringsItsPrices) {
    ManualClock clock;
    IntakeApp app;
    start(app.keep(openArticleEntryForm(app.page, app.depot(), Rayon::accessoire), &app.isRecorded));
    app.type("Nom", "c");
    app.press("Return, Return, Return, Return");  // first to the quantity and the prices
    EXPECT_TRUE(app.shows("Donnez un nom, par exemple « Chargeur 20W »."));
    EXPECT_TRUE(app.shows("Le prix d’achat d’une unité."));
    app.type("Nom", "20 w");
    app.tap("Chargeur rapide 20 W");
    app.type("12");  // the quantity has the focus
    EXPECT_EQ(app.valueOf("Prix de vente (facultatif)"), "8.000");
    app.service.dropConnection("POST /stocks", 1);
    app.press("Return, Return, Return");  // by its prices
    app.pass(clock, 15s);                 // it is looked for a while
    app.tap("Entrer en stock");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.shop().movements.back().quantity, 12);
    EXPECT_EQ(app.shop().movements.back().product, app.model("Chargeur rapide 20 W").id);

    app.isRecorded.reset();
    start(app.keep(openArticleEntryForm(app.page, app.depot(), Rayon::accessoire), &app.isRecorded));
    // Typed in small letters and not picked from the list, it still is the article in stock, so no
    // product may be created for it.
    app.type("Nom", "chargeur rapide 20 w");
    EXPECT_TRUE(app.shows("… en stock : cette entrée s’y ajoute."));
    app.type("Quantité", "3");
    app.type("Prix d’achat (unité)", "4000");
    app.tap("Entrer en stock");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.shop().movements.back().product, app.model("Chargeur rapide 20 W").id);
    EXPECT_EQ(app.service.countRequests("POST /catalogue/produits"), 0);
}

TEST(ArticleEntry, AnArticleIsKnownByItsNameHoweverManyAreAlike) {
    IntakeApp app;
    server::Product cable = app.model("Chargeur rapide 20 W");
    // 150 articles whose names begin with Câble USB come before the one that is called just that.
    // After the loop cable is this last one, and its id is what the entry must have.
    for (int i = 0; i <= 150; ++i) {
        cable.id = app.shop().newId();
        cable.name = i < 150 ? QString{"Câble USB n° %1"}.arg(i) : "Câble USB";
        app.shop().products.push_back(cable);
    }
    start(app.keep(openArticleEntryForm(app.page, app.depot(), Rayon::accessoire), &app.isRecorded));
    app.type("Nom", "Câble USB");
    app.type("Prix d’achat (unité)", "500");
    app.tap("Entrer en stock");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.shop().movements.back().product, cable.id);
}

TEST(ArticleEntry, ANewArticleIsCreatedOnceHoweverOftenItIsTried) {
    ManualClock clock;
    IntakeApp app;
    start(app.keep(openArticleEntryForm(app.page, app.depot(), Rayon::accessoire), &app.isRecorded));
    app.type("Nom", "Perche à selfie");
    app.type("Quantité", "5");
    app.type("Prix d’achat (unité)", "2000");
    app.service.dropConnection();
    // The three tries end at different points: the first reaches nobody, the second creates the
    // article and loses its entry, and the third must use the article that exists by then.
    app.tap("Entrer en stock");
    EXPECT_TRUE(app.shows("Impossible de joindre Tolvi. Vérifiez votre connexion."));
    app.service.behave();
    app.service.dropConnection("POST /stocks", 1);
    app.tap("Entrer en stock");
    app.pass(clock, 15s);  // it is looked for a while
    app.tap("Entrer en stock");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.service.countRequests("POST /catalogue/produits"), 1);
}

TEST(NewStock, IsEnteredAtTheCounterByModelAndNumber) {
    ShopApp app;
    app.open("/comptoir");
    app.tap("Nouveau stock");
    app.tap("Entrer en stock");
    EXPECT_TRUE(app.shows("Ligne sans modèle : Choisissez le modèle concerné."));
    app.type("kalyo k15");  // the model has the focus
    EXPECT_TRUE(app.shows("Kalyo K15…"));
    EXPECT_TRUE(app.hides("Kalyo K05…"));
    app.press("Down, Return");
    app.type("12000");  // replaces the 1
    app.tap("Entrer 12 000 téléphones");
    EXPECT_TRUE(app.shows("9 999 au plus."));
    app.type("5");
    app.tap("Entrer 5 téléphones");
    EXPECT_TRUE(app.shows("Nouveau stock entré. Les IMEI se tapent à la vente."));
    EXPECT_EQ(app.service.lastRequest("POST /stocks").body["quantite"], 5);

    app.tap("Nouveau stock");
    app.type("carte mémoire");
    EXPECT_TRUE(app.shows("Carte mémoire 64 Go"));
    app.press("Return");
    app.type("6");
    EXPECT_TRUE(app.shows("Entrer 6 articles"));
}

TEST(StockIntake, EntriesTypedWithoutAConnectionOrAServiceAreKept) {
    // Two ways to fail: no line at all, and a service that answers but takes no entry. In both the
    // entries have to be kept on the computer and sent later.
    const std::function<void(LocalService&)> troubles[]{
        [](LocalService& service) { service.dropConnection(); },
        [](LocalService& service) { service.failWith(503, "POST /stocks"); },
    };
    for (const auto& trouble : troubles) {
        ManualClock clock{now()};
        IntakeApp app;
        app.openForm();
        app.scan(app.newNumber("Kalyo K15", 1));
        app.scan(app.newNumber("Velto V1", 1));
        EXPECT_TRUE(app.shows("Enregistrer 2 modèles"));
        trouble(app.service);
        app.tap("Enregistrer 2 modèles");
        EXPECT_TRUE(app.shows("Enregistré sur l’ordinateur"));
        EXPECT_TRUE(app.shows("Tolvi termine l’envoi dès que la connexion le permet."));
        // The numbers are in no stock yet, so the form has to compare with the entries that wait
        // as well.
        app.openForm();
        app.scan(app.newNumber("Kalyo K15", 1));
        EXPECT_TRUE(app.shows("Déjà saisi : son entrée attend d’être envoyée."));
        app.service.behave();
        app.pass(clock, 60s);
        resultOf(sendPendingEntries(app.providers()));
        EXPECT_TRUE(resultOf(app.providers().load(pendingEntriesProvider)).empty());
        EXPECT_TRUE(app.deviceWith(app.newNumber("Kalyo K15", 1)) && app.deviceWith(app.newNumber("Velto V1", 1)));
    }
}
