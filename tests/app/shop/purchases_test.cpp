/*
 * Drives the purchase pages as a shopkeeper would, by taps, keys, scans and pastes, and checks
 * both the text shown and the shop data that the service holds. A purchase starts as a draft
 * ("brouillon"), takes one number per phone, and brings goods into stock and money into the debts
 * once it is validated ("valide"). Tests reach into the service's world to prepare drafts, to play
 * a colleague's device, and to hold back, drop or cut answers at a chosen moment. The last tests
 * leave the pages out and call the purchase, payment and debt services directly.
 */
#include <gmock/gmock.h>
#include <QClipboard>
#include <QGuiApplication>

#include "app/kit/device_number.h"
#include "app/kit/text_format.h"
#include "app/shop/services/debts.h"
#include "app/shop/services/payments.h"
#include "app/shop/services/purchases.h"
#include "tests/app/core/core_fixture.h"
#include "tests/service/goods.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

namespace {

// The accessors give references into the service's own data, so a change made through them is what
// the next request meets. The app does not learn of it by itself: a page already open needs
// noteShopDataChange or another request.
struct PurchasesApp : ShopApp {
    using ShopApp::ShopApp;

    // The first shop of the world is the one that these tests inspect and change.
    server::Shop& shop() { return service.world().shops.front(); }
    server::Purchase& latest() { return shop().purchases.back(); }
    // The name must be that of an existing product, letter for letter, because the search result
    // is dereferenced as it comes.
    server::Id model(const QString& name) {
        return std::ranges::find(shop().products, name, &server::Product::name)->id;
    }
    // Counts in the shop's first depot, so compare it with a figure taken earlier in the same test
    // rather than with a fixed number.
    int quantity(const QString& name) {
        return shop().quantity(server::itemOf(shop(), shop().depots.front().id, model(name)));
    }

    // A number that the shop already holds, for tests where a scan must be turned away. At least
    // one device of the model must be in stock with a number.
    QString numberInStock(const QString& name) {
        const auto isMeant = [id = model(name)](const server::Device& device) {
            return device.state == "en_stock" && device.product == id && !device.imei.isEmpty();
        };
        return std::ranges::find_if(shop().devices, isMeant)->imei;
    }

    // Two phones and ten cables: 129 000 F, still to be validated.
    void order(const QString& supplier = "Grossiste Touba") {
        // Data first, page second: the page then loads the purchase from the service with its
        // lines in place.
        addOrder(supplier);
        openOrder();
    }
    // Writes the draft straight into the service's data, so no POST is counted for it. A test that
    // needs other lines changes latest() between this call and openOrder().
    void addOrder(const QString& supplier = "Grossiste Touba") {
        // Has to come before the push_back, after which latest() is the new draft. The purchase
        // that was last until now is thereby no draft beside it.
        latest().state = "valide";
        shop().purchases.push_back({.id = shop().newId(),
                                    .number = "A-00025",
                                    .date = now(),
                                    .supplier = supplier,
                                    .lines = {{shop().newId(), model("Kalyo K15"), 2, 60'000},
                                              {shop().newId(), model("Câble USB-C 1 m"), 10, 900}},
                                    .state = "brouillon"});
    }
    void openOrder() {
        open("/achats");
        tap("A-00025");
    }

    // Expects the form of a new purchase to be open. The name may be just a part of the model's
    // name, since the arrow key and Return pick from the suggestions; quantity and price are typed
    // as plain digits.
    void addLine(const QString& name, const QString& quantity, const QString& price) {
        tap("Ajouter un appareil");
        tap("Modèle : Choisir un modèle");
        type("iPhone 13, Galaxy A15…", name);
        press("Down, Return");
        type("Quantité", quantity);
        type("Prix d’achat", price);
        tap("Ajouter");
    }
};

// The IMEI of a phone that nobody has seen yet.
QString newNumber(int serial) {
    // Eight leading digits and a six-digit serial make the 14 digits before the check digit.
    // Adding 100 000 keeps the serial at six digits for any value from 0 to 899 999.
    const QString digits = "35678100" + QString::number(100'000 + serial);
    // Tries the check digits from 0 upwards; exactly one of the ten fits, so the loop ends by 9.
    // For serial 1 the digits 35678100100001 need a 2, which gives 356781001000012.
    for (int check = 0;; ++check)
        if (const QString number = digits + QString::number(check); isValidImei(number)) return number;
}

}  // namespace

TEST(Purchases, WhatIsBoughtComesIntoStockAndWhatIsNotPaidIsOwed) {
    PurchasesApp app;
    // Taken before anything is bought, as the world has stock of its own and the test can only
    // check the increase.
    const int phones = app.quantity("Kalyo K15"), cables = app.quantity("Câble USB-C 1 m");
    app.open("/achats");
    app.tap("Nouvel achat");
    app.type("Fournisseur", "Grossiste Touba");
    app.addLine("Kalyo K15", "2", "60000");
    app.addLine("Câble USB-C", "10", "900");
    // 2 × 60 000 + 10 × 900 = 129 000.
    EXPECT_TRUE(app.shows("129 000 F"));
    app.tap("Créer l’achat");
    EXPECT_TRUE(app.shows("Achat enregistré."));
    EXPECT_TRUE(app.shows("A-00025"));
    EXPECT_EQ(app.quantity("Kalyo K15"), phones) << "not before it is validated";

    app.tap("Valider");
    app.scan(newNumber(1));
    EXPECT_TRUE(app.shows("1 / 2 IMEI"));
    // The second number is typed instead of scanned and counts without Enter, so both ways of
    // entering must feed the same counter.
    app.type(newNumber(2));
    EXPECT_TRUE(app.shows("2 / 2 IMEI"));
    app.press("Return");  // behind the number, which is taken by then
    EXPECT_TRUE(app.focusIsOn("Montant payé"));
    app.type("Montant payé", "100000");
    app.tap("Wave");
    app.tap("Valider et entrer en stock");
    EXPECT_TRUE(app.shows("Achat validé : la marchandise est entrée en stock."));
    EXPECT_TRUE(app.shows("29 000 F")) << "in the list";
    EXPECT_EQ(app.quantity("Kalyo K15"), phones + 2);
    EXPECT_EQ(app.quantity("Câble USB-C 1 m"), cables + 10);
    // 100 000 of 129 000 is paid, which leaves the 29 000 that the list and the debts page must
    // both show.
    EXPECT_EQ(app.shop().payments.back().amount, 100'000);
    EXPECT_EQ(app.shop().payments.back().method, "wave");

    app.open("/dettes");
    app.type("Nom du client ou du fournisseur…", "Touba");
    EXPECT_TRUE(app.shows("29 000 F"));
    app.open("/fournisseurs");
    app.tap("Grossiste Touba");
    // The 12 are units, not lines: 2 phones and 10 cables.
    EXPECT_TRUE(app.shows("12 appareil(s) · 129 000 F · …"));
}

TEST(Purchases, TheKeyboardAloneBuysAndValidates) {
    PurchasesApp app;
    app.open("/achats");
    app.tabTo("Nouvel achat");
    app.press("Space");
    app.type("Ndar Import");
    app.press("Return");
    app.tabTo("Modèle");
    app.press("Space");
    app.type("Kalyo K15");
    // Waiting for this suggestion makes sure that the list has come before the arrow key moves
    // into it.
    EXPECT_TRUE(app.shows("Coque renforcée Kalyo K15"));
    app.press("Down, Return");
    app.type("3");  // replaces the 1
    app.press("Return");
    app.type("55000");
    app.press("Return");
    // 3 × 55 000 = 165 000, which is also the amount typed later to leave no debt.
    EXPECT_TRUE(app.shows("165 000 F"));
    EXPECT_TRUE(app.focusIsOn("Ajouter un appareil")) << "Enter there goes on to the next one";
    app.tabTo("Créer l’achat");
    app.press("Space");
    EXPECT_TRUE(app.shows("Achat enregistré."));

    app.tabTo("Valider");
    app.press("Space");
    // No key is pressed between the numbers: a complete one is taken at once and the field is
    // ready for the next. The third completes the line, and the focus moves on to the amount.
    for (int i = 0; i < 3; ++i) {
        app.type(newNumber(i));
        EXPECT_TRUE(app.shows(QString{"%1 / 3 IMEI"}.arg(i + 1)));
    }
    EXPECT_TRUE(app.focusIsOn("Montant payé"));
    app.type("165000");
    app.tabTo("Valider et entrer en stock");
    app.press("Space");
    EXPECT_TRUE(app.shows("Achat validé : la marchandise est entrée en stock."));
    EXPECT_EQ(app.shop().rest(app.latest()), 0);
}

TEST(Purchases, AModelCanBeTypedBeforeTheCatalogueHasCome) {
    PurchasesApp app;
    app.open("/achats");
    // Must come before the form is opened, or the catalogue could arrive before the model is
    // typed.
    app.service.holdBack("GET /catalogue/produits");
    app.tap("Nouvel achat");
    app.tap("Ajouter un appareil");
    app.tap("Modèle : Choisir un modèle");
    app.type("iPhone 13, Galaxy A15…", "Kalyo K15");
    // The suggestions have to appear for the text already in the field, without another keystroke.
    app.service.letGo();
    EXPECT_TRUE(app.shows("Coque renforcée Kalyo K15"));
    app.press("Down, Return");
    // Waits instead of checking once, since the focus may move a moment after the choice.
    EXPECT_TRUE(app.waitUntil([&app] { return app.focusIsOn("Quantité"); }));
}

TEST(Purchases, AModelThatNoLineLedToIsAskedForAgainByAnotherScan) {
    PurchasesApp app;
    app.open("/achats");
    app.tap("Nouvel achat");
    // With the connection gone, the number can be read but its model cannot be looked up.
    app.service.dropConnection();
    app.scan(newNumber(1));
    EXPECT_TRUE(app.shows("Pas de réseau : le modèle ne peut pas être reconnu.…"));
    app.service.behave();
    app.type("Quantité", "2");
    // The same number again must lead to a new request. If the failed scan were remembered as
    // done, or as a duplicate, the message about an unknown number would not come.
    app.scan(newNumber(1));
    EXPECT_TRUE(app.shows("Numéro inconnu de Tolvi pour l’instant…"));
}

TEST(Purchases, AWrongNumberIsToldAndKeepsNothingBack) {
    PurchasesApp app;
    const QString inStock = app.numberInStock("Kalyo K15"), good = newNumber(1);
    QString misread = newNumber(2);
    // Swaps the check digit for another one: 0 becomes 1, anything else becomes 0. As one check
    // digit fits the other 14, the number is sure to be invalid.
    misread.back() = misread.back() == '0' ? '1' : '0';
    app.order();
    // The line break is Enter, which hands in a number that is not accepted while it is typed.
    app.type("IMEI — Kalyo K15 KK-15", misread + "\n");
    EXPECT_TRUE(app.shows("Le numéro IMEI " + misread + " est incomplet ou mal lu."));
    app.scan(good);
    // A repeated scan must not count twice. With the misread number and the one in stock refused
    // as well, the counter stays at 1 of 2.
    app.scan(good);
    EXPECT_TRUE(app.shows("Ce numéro a déjà été saisi sur cet achat."));
    app.scan(inStock);
    EXPECT_TRUE(app.shows("Déjà dans votre stock."));
    EXPECT_TRUE(app.shows("1 / 2 IMEI"));
    app.tap("Valider et entrer en stock");
    EXPECT_TRUE(app.shows("Kalyo K15… : il faut 2 numéro(s) IMEI, 1 scanné(s)."));
    app.type(newNumber(2));  // the missing one has the focus
    EXPECT_TRUE(app.shows("2 / 2 IMEI"));
    // 1 000 more than the total of 129 000. The exact total, typed further down, is accepted.
    app.type("Montant payé", "130000");
    app.tap("Valider et entrer en stock");
    EXPECT_TRUE(app.shows("Le montant payé dépasse le total de l’achat."));
    // The draft was put into the data directly, so zero means that each refusal so far was decided
    // in the app, before anything was sent to be validated.
    EXPECT_EQ(app.service.countRequests("POST"), 0);
    app.type("Montant payé", "129000");
    app.tap("Valider et entrer en stock");
    EXPECT_TRUE(app.shows("Achat validé : la marchandise est entrée en stock."));
}

TEST(Purchases, AScannedPhoneGoesToTheLineOfItsModel) {
    PurchasesApp app;
    app.addOrder();
    // Added before openOrder(), so the page shows three lines: two phones of one model, ten cables
    // and one phone of another.
    app.latest().lines.push_back({app.shop().newId(), app.model("Velto V1"), 1, 40'000});
    // Builds a valid number that leads to the named model: the first eight digits come from a
    // device of that model, since they identify the type of phone.
    const auto another = [&](const char* name) {  // phone of that model
        const auto isOne = [&](const server::Device& device) {
            return device.product == app.model(name) && !device.imei.isEmpty();
        };
        // Eight digits and the six of 900001 make 14; the loop below finds the fifteenth.
        const QString digits = std::ranges::find_if(app.shop().devices, isOne)->imei.left(8) + "900001";
        for (int check = 0;; ++check)
            if (const QString number = digits + QString::number(check); isValidImei(number)) return number;
    };
    app.openOrder();
    app.tap("Valider et entrer en stock");
    EXPECT_TRUE(app.shows("Kalyo K15… : il faut 2 numéro(s) IMEI, 0 scanné(s)."));
    EXPECT_TRUE(app.shows("Velto V1… : il faut 1 numéro(s) IMEI, 0 scanné(s).")) << "at the same time";
    app.scan(another("Velto V1"));
    EXPECT_TRUE(app.shows("1 / 1 IMEI"));
    EXPECT_TRUE(app.shows("0 / 2 IMEI"));
    // Its model is recognised but is on no line, so it must not fill the open place of the Kalyo
    // K15.
    app.scan(another("Oriva 12"));
    // The leading digits of this number are unknown to the catalogue. The Velto line is full by
    // now, so the number goes to the phone line that still has room.
    app.scan(newNumber(1));
    EXPECT_TRUE(app.shows("1 / 2 IMEI"));
    EXPECT_TRUE(app.shows("Oriva 12 n’est pas sur cet achat.…")) << "and stays listed";
}

TEST(Purchases, TheAmountIsTypedBehindTheLastScanWhileAnswersAreAwaited) {
    PurchasesApp app;
    app.addOrder();
    app.latest().lines.push_back({app.shop().newId(), app.model("Velto V1"), 1, 40'000});
    app.openOrder();
    // Holds back the lookup of the models, so the three scans cannot be given to their lines yet.
    app.service.holdBack("GET /catalogue/depuis-imei");
    for (const int phone : {1, 2, 3}) app.scan(newNumber(phone));
    // The amount and Enter are typed ahead of the answers. They must land in the amount field, and
    // the validation must wait until the three numbers have their lines.
    app.type("160000\n");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Achat validé : la marchandise est entrée en stock."));
    // The total is 129 000 + 40 000 = 169 000, so a payment of 160 000 is within it.
    EXPECT_EQ(app.shop().payments.back().amount, 160'000);
}

TEST(Purchases, PhonesAreBoughtOneAfterTheOtherWhileTheirModelsAreAwaited) {
    PurchasesApp app;
    app.open("/achats");
    app.tap("Nouvel achat");
    app.service.holdBack("GET /catalogue/depuis-imei");
    // A scan starts a line even though its model is not known yet, and the price typed next
    // belongs to that line. The second scan must not overwrite the first.
    app.scan("359900069000006");
    app.type("50000\n");
    app.scan("359900049000001");
    app.type("60000\n");
    app.service.letGo();
    // One phone at 50 000 and one at 60 000, each with its own price once the models have come.
    EXPECT_TRUE(app.shows("110 000 F"));
}

TEST(Purchases, NumbersComeFromAPastedListToo) {
    PurchasesApp app;
    app.order();
    const QString one = newNumber(1), two = newNumber(2), three = newNumber(3);
    // One number per line, as a list copied from elsewhere would have it.
    const auto paste = [&app](const QStringList& numbers) {
        QGuiApplication::clipboard()->setText(numbers.join('\n'));
        app.press("Ctrl+V");
    };
    // The second number has the same 14 digits as the first but ends in 0 where 2 is needed. The
    // good one is kept although its neighbour is refused.
    paste({one, "356781001000010"});
    EXPECT_TRUE(app.shows("Le numéro IMEI 356781001000010 est incomplet ou mal lu."));
    EXPECT_TRUE(app.shows("1 / 2 IMEI"));
    // One place is left for two numbers: the first takes it, the other is reported as surplus.
    paste({two, three});
    EXPECT_TRUE(app.shows("2 / 2 IMEI"));
    EXPECT_TRUE(app.shows("Kalyo K15… : 2 numéro(s) attendu(s), la liste est complète."));
    app.tap("Valider et entrer en stock");
    EXPECT_TRUE(app.shows("Achat validé : la marchandise est entrée en stock."));
    // The last device to come in is the second number, so the third was not sent along.
    EXPECT_EQ(app.shop().devices.back().imei, two);
}

TEST(Purchases, ATabletWithoutAnImeiComesInByItsSerialNumber) {
    PurchasesApp app;
    app.order();
    // Replaces the lines while the page is already open. The tablet stands last, so its device is
    // the last to come into stock.
    app.latest().lines = {{app.shop().newId(), app.model("Kalyo K15"), 1, 60'000},
                          {app.shop().newId(), app.model("Kalyo Tab 8"), 1, 82'000}};
    // Without this the page would go on showing the lines it loaded earlier.
    noteShopDataChange(app.providers());
    EXPECT_TRUE(app.shows("Cette tablette a :"));
    app.tap("N° de série");
    app.scan("SR52W70ABCD");  // as barcodes have it, after an S
    EXPECT_TRUE(app.shows("1 / 1 n° de série"));
    // An IMEI still finds the phone's line, although a serial number was chosen for the tablet.
    app.scan(newNumber(1));
    app.tap("Valider et entrer en stock");
    EXPECT_TRUE(app.shows("Achat validé : la marchandise est entrée en stock."));
    EXPECT_EQ(app.shop().devices.back().imei, "R52W70ABCD");
}

TEST(Purchases, NothingIsDoneTwiceThoughEveryAnswerIsLost) {
    PurchasesApp app;
    const int phones = app.quantity("Kalyo K15");
    const size_t purchases = app.shop().purchases.size();
    // Given without a count, this cuts the answer to each POST: the service does the work, but the
    // app has to find out by itself what became of it.
    app.service.cutAnswer("POST");
    app.open("/achats");
    app.tap("Nouvel achat");
    app.addLine("Kalyo K15", "1", "60000");
    app.tap("Créer l’achat");
    EXPECT_TRUE(app.shows("Achat enregistré."));
    // One more and not two: the purchase must be found again, not sent again.
    EXPECT_EQ(app.shop().purchases.size(), purchases + 1);

    app.tap("Valider");
    app.scan(newNumber(1));
    app.type("Montant payé", "10000");
    app.tap("Valider et entrer en stock");
    EXPECT_TRUE(app.shows("Achat validé : la marchandise est entrée en stock."));
    EXPECT_EQ(app.quantity("Kalyo K15"), phones + 1);

    app.tap("Actions");  // of the first in the list
    app.tap("Annuler l’achat");
    // The first tap asks, the second confirms under the same words.
    app.tap("Annuler l’achat");
    EXPECT_TRUE(app.shows("Achat annulé."));
    EXPECT_EQ(app.quantity("Kalyo K15"), phones);
    EXPECT_TRUE(app.shop().debts.back().isCancelled);
    // One request each to create, validate and cancel. A blind repeat after a lost answer would
    // raise the count.
    EXPECT_EQ(app.service.countRequests("POST /achats"), 3);
}

TEST(Purchases, WhatWasSoldMeanwhileKeepsItsPurchase) {
    PurchasesApp app;
    app.order();
    app.scan(newNumber(1));
    app.scan(newNumber(2));
    // No amount was typed. The button accepts that, whereas Enter in the empty amount field asks
    // first.
    app.tap("Valider et entrer en stock");
    EXPECT_TRUE(app.shows("Achat validé : la marchandise est entrée en stock."));
    // One of the two phones just received counts as sold, which is enough to refuse the
    // cancellation of the whole purchase.
    app.shop().devices.back().state = "vendu";
    app.tap("A-00025");
    app.tap("Annuler l’achat");
    app.tap("Annuler l’achat");
    EXPECT_TRUE(app.shows("Une partie de la marchandise est déjà vendue : cet achat ne s’annule plus."));
    EXPECT_TRUE(app.shows("Cet achat est validé : la marchandise est entrée en stock."));
}

TEST(Purchases, GoodsThatAnotherDeviceHasJustTakenInStay) {
    PurchasesApp app;
    app.order();
    app.tap("Annuler l’achat");
    // Changed between the question and its confirmation, so the page still takes the purchase for
    // a draft when it asks for the cancellation.
    app.latest().state = "valide";
    app.tap("Annuler l’achat");
    EXPECT_TRUE(app.shows("Cet achat vient d’être validé : sa marchandise est en stock."));
    EXPECT_EQ(app.latest().state, "valide");
}

TEST(Purchases, WhatAnotherDeviceValidatedMeanwhileIsTold) {
    PurchasesApp app;
    app.order();
    // Removes the phones, so that no numbers are needed and the payment is the only entry.
    app.latest().lines.erase(app.latest().lines.begin());
    noteShopDataChange(app.providers());
    EXPECT_TRUE(app.hides("Kalyo K15…"));
    app.type("Montant payé", "1000");
    // Plays a colleague who validated without paying. The 1 000 typed here are not recorded, and
    // the page has to say so.
    app.latest().state = "valide";
    app.press("Return");
    EXPECT_TRUE(app.shows("Cet achat est validé : la marchandise est entrée en stock."));
    EXPECT_TRUE(app.shows("Cet achat était déjà validé, avec 0 F payés.…"));
    app.press("Escape");
    EXPECT_TRUE(app.hides("Cet achat était déjà validé…")) << "nothing typed is left to be given up";
}

TEST(Purchases, APhoneThatIsInStockByNowLeadsToWhatAColleagueHasMadeOfItsPurchase) {
    PurchasesApp app;
    app.order();
    // The page must have loaded the draft before its state changes, or it would open as validated
    // and the scan would prove nothing.
    app.waitForAnswers();
    app.latest().state = "valide";
    app.scan(app.numberInStock("Kalyo K15"));
    EXPECT_TRUE(app.shows("Cet achat est validé : la marchandise est entrée en stock."));
}

TEST(Purchases, AnotherEnterTakesNoAccessoriesIntoStockUnpaid) {
    PurchasesApp app;
    app.addOrder();
    // With just the cables left there is no number to ask for, so a stray Enter could otherwise
    // validate at once.
    app.latest().lines.erase(app.latest().lines.begin());
    app.openOrder();
    app.tabTo("Montant payé");
    app.press("Return");
    EXPECT_TRUE(app.shows("Combien avez-vous payé ? …"));
    EXPECT_EQ(app.latest().state, "brouillon");
    // An explicit zero answers the question, whereas an empty field does not.
    app.type("0");
    app.press("Return");
    EXPECT_TRUE(app.shows("Achat validé : la marchandise est entrée en stock."));
}

TEST(Purchases, ANarrowWindowGoesOnToTheValidation) {
    PurchasesApp app{logins::owner, {420, 860}};
    app.open("/achats");
    app.tap("Nouvel achat");
    app.addLine("Câble USB-C", "10", "900");
    app.type("Fournisseur", "Ndar");
    app.press("Return, Escape");  // it also asks for the next line
    EXPECT_EQ(app.valueOf("Fournisseur"), "Ndar Import") << "the only one known that is called so";
    // 10 × 900 = 9 000. In this layout saving leads straight on to the validation.
    app.tap("Enregistrer l’achat - 9 000 F");
    app.tap("Wave");
    app.tap("Valider et faire entrer le stock - 9 000 F");
    EXPECT_TRUE(app.shows("Achat validé : la marchandise est entrée en stock."));
    EXPECT_TRUE(app.shows("Reste 9 000 F"));
    // Cables have no numbers, so the field is left out of the request altogether.
    EXPECT_FALSE(app.service.lastRequest("POST").body.contains("imeis"));
}

// Calls the services without any page; signing in first gives the requests a session.
struct PurchasesServiceTest : CoreTest {
    PurchasesServiceTest() { signIn(); }
};

// After an unclear failure the user may correct the entry and try again. The second attempt must
// not report success when what the service recorded is the first one.
TEST_F(PurchasesServiceTest, WhatIsPutRightAfterALostAnswerIsNotTakenForRecorded) {
    server::Shop& shop = service.world().shops.front();
    const auto cable = std::ranges::find(shop.products, QString{"Câble USB-C 1 m"}, &server::Product::name);
    const NewPurchase typed{.supplier = "Ndar Import", .lines = {{{.id = cable->id}, 10, 900}}};
    const ReceivedGoods first{.paid = 1'000};
    // Each case differs from the first attempt in one respect: the amount, the method, or the
    // numbers.
    for (const ReceivedGoods& second :
         {ReceivedGoods{.paid = 2'000}, {.paid = 1'000, .method = ModePaiement::wave}, {{{7, {"1"}}}, 1'000}}) {
        const qint64 id = resultOf(createPurchase(providers, typed)).id;
        service.forgetRequests();
        // The first POST is carried out but its answer is lost, and the dropped GETs keep the app
        // from looking up the result. Both are needed to leave the outcome unknown.
        service.cutAnswer("POST", 1);
        service.dropConnection("GET");
        EXPECT_TRUE(failureOf(validatePurchase(providers, id, first)).contains("on ne sait pas encore"));
        service.behave();
        EXPECT_TRUE(failureOf(validatePurchase(providers, id, second)).contains("déjà validé"));
        EXPECT_EQ(shop.paid(shop.purchases.back()), 1'000);
        // Requests were forgotten after the creation, so this one is the first validation. The
        // second attempt learns the state by reading and sends none.
        EXPECT_EQ(service.countRequests("POST /achats/"), 1);
    }
}

TEST_F(PurchasesServiceTest, WhatIsOwedIsTheSameEverywhereWhateverIsCancelled) {
    server::Shop& shop = service.world().shops.front();
    const auto cable = std::ranges::find(shop.products, QString{"Câble USB-C 1 m"}, &server::Product::name);
    // Debts that the world already has are subtracted, so that the balance can be compared with a
    // single purchase.
    const qint64 owedBefore = shop.openDebts(false).amount;
    // Reads the rest from the purchase list and checks that the debt balance has grown by as much,
    // so each call compares both sources.
    const auto owed = [&] {
        const qint64 onPurchase = resultOf(providers.load(purchasesListProvider, QString{})).all->front().resteAPayer;
        EXPECT_EQ(resultOf(providers.load(debtBalancesProvider)).dettes - owedBefore, onPurchase);
        return onPurchase;
    };
    const NewPurchase typed{.supplier = "Ndar Import", .lines = {{{.id = cable->id}, 10, 900}}};
    // 9 000 bought and 4 000 paid leave 5 000. Cancelling the payment brings the 9 000 back, and
    // cancelling the debt takes it to 0.
    resultOf(validatePurchase(providers, resultOf(createPurchase(providers, typed)).id, {.paid = 4'000}));
    EXPECT_EQ(owed(), 5'000);
    resultOf(cancelPayment(providers, resultOf(providers.load(paymentsListProvider, QString{})).all->front()));
    EXPECT_EQ(owed(), 9'000);
    resultOf(cancelDebt(providers, {.id = shop.debts.back().id}));
    EXPECT_EQ(owed(), 0);
}

TEST_F(PurchasesServiceTest, TotalsCountWhatIsBoughtAndWhatIsOwed) {
    // The draft counts as bought, 500 + 300 = 800, but its 300 are not owed yet. The cancelled
    // purchase counts nowhere.
    const PurchaseTotals totals = totalsOf({{.statut = "valide", .total = 500, .resteAPayer = 200},
                                            {.statut = "brouillon", .total = 300, .resteAPayer = 300},
                                            {.statut = "annule", .total = 900, .resteAPayer = 900}});
    EXPECT_EQ(totals.bought, 800);
    EXPECT_EQ(totals.count, 2);
    EXPECT_EQ(totals.toValidate, 1);
    EXPECT_EQ(totals.owed, 200) << "before it is validated nothing is";
}
