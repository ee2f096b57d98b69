/*
 * Plays sales from the scan to the recorded sale, at the wide counter and in the sale's form,
 * mostly against the sample shop. A test acts on the window, then checks the texts shown, the
 * request sent and the shop's data in the test service. To play a colleague or another device it
 * changes that data directly, and the app learns of it from its next request or from a notice.
 * Faults and held answers are set up before the gesture that should meet them, and letGo() or
 * behave() ends them.
 */
#include <QApplication>
#include <QLineEdit>

#include "app/core/navigation.h"
#include "app/core/startup_values.h"
#include "app/frame/app_root.h"
#include "app/shop/counter/sale_actions.h"
#include "app/shop/services/sales.h"
#include "app/shop/services/stock.h"
#include "engine/views/box.h"
#include "tests/app/kit/kit_app.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The shop's main road: a client stands at the counter, a phone is scanned, the money taken.

namespace {

// An empty page whose only use is to hand its Context to the test, so that code which needs one
// can be started from outside. The pointer must stay valid as long as the page can be built.
struct Page {
    Context* own;
    View build(Context& context) const {
        *own = context;
        return Box{};
    }
};

// Takes the context by value: the coroutine goes on after correctLast() has returned and its local
// Context is gone.
Task<void> correct(Context from, qint64 id) {
    co_await openSaleCorrection(from, co_await from.providers().load(saleDetailProvider, id));
}

// Opens the counter in a wide window. A narrow one, such as 420 x 800, gets the sale's form at the
// same address.
struct CounterApp : ShopApp {
    explicit CounterApp(QSize size = {1280, 800}, const Login& user = logins::owner) : ShopApp{user, size} {
        open("/comptoir");
    }

    server::Shop& shop() { return service.world().shops.front(); }
    // Gives copies, in the order of the service's list, of those still in stock. Changing one
    // doesn't reach the shop: a test that sells a phone elsewhere looks the real one up by its id.
    // After such a change the same position may mean another phone.
    std::vector<server::Device> phones(const QString& product) {
        std::vector<server::Device> phones;
        for (const server::Device& device : shop().devices)
            if (server::find(shop().products, device.product)->name == product && device.state == "en_stock")
                phones.push_back(device);
        return phones;
    }

    // Puts a phone and two cables into the basket.
    void fill() {
        // The phone at 195 000 and two cables at 2 000 make the 199 000 that later tests expect.
        // The scan is awaited before the first click.
        scan(phones("Oriva 12").front().imei);
        EXPECT_TRUE(shows("… ajouté à la vente."));
        tap("Câble USB-C 1 m…");
        tap("Câble USB-C 1 m…");
        EXPECT_TRUE(shows("2 × 2 000 F"));
    }
    // Opens the correction of the newest sale as its page would, and answers the question that
    // comes first.
    void correctLast() {
        Context page;
        show(inWindow(Page{&page}));
        EXPECT_TRUE(waitUntil([&] { return page.isShown(); }));
        start(correct(page, shop().sales.back().id));
        tap("Continuer");
    }
    Json sent() { return service.lastRequest("POST /ventes").body; }

    // Counted before the constructor's body opens the counter. Cancelled sales stay in the list,
    // so sold() counts the sales recorded and not those still valid.
    const size_t salesBefore = shop().sales.size();
    size_t sold() { return shop().sales.size() - salesBefore; }
};

}  // namespace

TEST(Counter, IsWhereTheProgramBeginsForWhoeverChoseIt) {
    ManualClock clock;
    Surroundings around;
    around.storeInAdvance(around.newSession());
    setCounterViewChoice(around.providers, true);
    // The session is stored but can't be read yet, so the app starts without knowing who is there.
    // The choice of the counter must hold until then.
    around.keyStore.isLocked = true;
    TestApp app{AppRoot{}, around.providers};
    app.waitUntil([] { return true; });
    around.keyStore.unlock();
    // Lets the time pass in which the app tries the key store again.
    Surroundings::pass(clock, 5s);
    EXPECT_TRUE(app.shows("IMEI du téléphone vendu"));
}

TEST(Counter, AScannedPhonePaidInCashTakesAScanF2AndEnter) {
    CounterApp app;
    const server::Device phone = app.phones("Oriva 12").front();
    app.scan(phone.imei);
    EXPECT_TRUE(app.shows("Oriva 12 OR-1202 128 Go ajouté à la vente."));
    // F2 opens the payment with the whole amount in cash already filled in, so Enter alone
    // confirms it.
    app.press("F2");
    EXPECT_TRUE(app.shows("MONTANT À ENCAISSER"));
    app.press("Return");
    EXPECT_TRUE(app.shows("Vente enregistrée"));
    app.press("Return");  // on to the next client
    EXPECT_TRUE(app.shows("Panier vide"));
    EXPECT_EQ(app.sent(), Json::parse(R"({"lignes": [{"produit_id": 2, "quantite": 1, "prix_vente_unitaire": 195000,
        "imeis": [")" + phone.imei.toStdString() +
                                      R"("]}], "montant_paye": 195000, "mode_paiement": "especes"})"));

    // After the finished sale the scan opens a basket of its own: 260 000 F is this phone alone.
    app.scan(app.phones("Oriva 13").front().imei);  // the next client is waiting
    EXPECT_TRUE(app.shows("Encaisser · 260 000 F"));
    EXPECT_TRUE(app.hides("Vente enregistrée"));
}

TEST(Counter, TheKeyboardAloneSells) {
    CounterApp app;
    app.tabTo("Rechercher un produit (iPhone 12, S23…)");
    // The totals add up: the cable at 2 000, then the memory card at 7 000. The second search is
    // typed without going back to the field.
    for (const QString total : {"2 000 F", "9 000 F"}) {
        app.type(total == "2 000 F" ? "câble usb" : "carte mem");
        app.press("Return, Return");
        EXPECT_TRUE(app.shows("Encaisser · " + total)) << "whatever is typed after a hit begins the next search";
    }
    // The field for the IMEI also takes the name of an article. The battery adds 12 000 to the 9
    // 000.
    app.type("IMEI du téléphone vendu", "batterie ext");
    app.press("Return, Return");
    EXPECT_TRUE(app.shows("Encaisser · 21 000 F")) << "the same keys sell the same from there";
    // The second F2 confirms the payment that the first one opened.
    app.press("F2, F2");
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));
    EXPECT_EQ(app.sold(), 1);
}

TEST(Counter, AnArticleIsNamedBeforeTheStockIsThere) {
    ShopApp app{logins::owner};
    app.service.holdBack("GET /stocks/31/articles");
    app.open("/comptoir");
    app.type("IMEI du téléphone vendu", "cable usb");
    // Both Enters come before there is a stock to search. They must be remembered and carried out
    // when it arrives, though the name was typed without its accent.
    app.press("Return, Return");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Encaisser · 2 000 F"));
}

TEST(Counter, AnArticleIsNamedWithItsAccents) {
    ShopApp app;
    server::find(app.service.world().shops.front().products, 29)->name = "Câble d’écran";
    app.open("/comptoir");
    // First Enter adds the article, then F2 does: what is typed in the field goes into the basket
    // before the payment, so the total grows from 2 000 to 4 000.
    for (const auto& [keys, total] : {std::pair{"Return, Return", "2 000 F"}, {"F2, Return", "4 000 F"}}) {
        app.type("IMEI du téléphone vendu", "câble d’écran");
        app.press(keys);
        EXPECT_TRUE(app.shows(QString{"Encaisser · "} + total));
    }
}

TEST(Counter, ABasketIsMixedPricedDiscountedAndPaidInPart) {
    CounterApp app;
    for (int i = 0; i < 2; ++i) app.scan(app.phones("Oriva 12")[i].imei);  // a gun doesn't wait for the service
    EXPECT_TRUE(app.shows("IMEI 2/2"));
    app.tap("Câble USB-C 1 m…");
    app.tap("Déplier Câble USB-C 1 m");
    app.type("1500");
    app.tap("Un de plus");
    // Two phones at 195 000 and two cables at the typed 1 500.
    EXPECT_TRUE(app.shows("Encaisser · 393 000 F"));
    app.tap("Remise et TVA");
    app.type("Remise (%)", "10");
    app.tap("Appliquer la TVA 18 %");
    EXPECT_TRUE(app.shows("Total TTC"));
    app.press("F2");
    app.tap("Wave");
    app.type("Montant reçu", "300000");
    // 393 000 less 10 % is 353 700; with 18 % tax it is 417 366, and 300 000 paid leaves 117 366.
    // Nobody is named yet who could owe it, so the payment stops here.
    EXPECT_TRUE(app.shows("Reste dû : 117 366 F. Fermez et associez d’abord le client…"));
    app.press("Escape");
    EXPECT_TRUE(app.waitUntil([&] { return app.focusIsOn("Associer un client"); }));
    app.press("Return");
    app.type("Nom ou téléphone", "Awa Diop");
    app.tap("Awa Diop…");
    app.press("F2");
    EXPECT_TRUE(app.shows("Reste dû : 117 366 F, en dette du client."));
    app.service.failWith(500, "POST /ventes", 1);
    app.press("Return");
    EXPECT_TRUE(app.shows("Tolvi a une panne."));
    // After the failure the payment opens with the 300 000 by Wave typed before. The request
    // checked below is this second one.
    app.press("F2, Return");  // the client has paid as before
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));

    const Json body = app.sent();
    EXPECT_EQ(body["lignes"].size(), 2);
    EXPECT_EQ(body["lignes"][0]["imeis"].size(), 2);
    EXPECT_EQ(body["lignes"][1]["prix_vente_unitaire"], 1500);
    EXPECT_EQ(body["remise"], 39'300);
    EXPECT_EQ(body["taux_tva"], 18.0);
    EXPECT_EQ(body["montant_paye"], 300'000);
    EXPECT_EQ(body["mode_paiement"], "wave");
    app.open("/dettes");
    EXPECT_TRUE(app.shows("117 366 F"));
}

TEST(Counter, APaymentThatIsCancelledLeavesNothingBehind) {
    CounterApp app;
    app.tap("Câble USB-C 1 m…");
    app.press("F2");
    app.tap("Wave");
    app.type("Montant reçu", "5000");
    app.tap("Annuler");
    app.press("F2");
    // Cancelling drops both the typed amount and the way of paying: the payment opens anew with
    // the total, in cash.
    EXPECT_EQ(app.valueOf("Montant reçu"), "2.000");
    EXPECT_TRUE(app.isSelected("Espèces"));
}

// Nobody waits for the service: neither the gun nor the finger on F2.
TEST(Counter, APhoneThatIsStillLookedForIsWaitedFor) {
    CounterApp app;
    const auto phones = app.phones("Oriva 12");
    app.service.holdBack("GET /imeis");
    app.scan(phones[0].imei);
    app.scan(phones[1].imei);
    // F2 comes before either phone is known. The payment has to wait for both, or it would ask for
    // too little.
    app.press("F2");
    app.resize({800, 800});
    EXPECT_TRUE(app.shows("Scanner ou autre appareil")) << "the field that looks them up isn't shown there";
    // Back in the wide window both lookups must still count, although the field that began them
    // was gone for a while: 2 x 195 000.
    app.resize({1280, 800});
    app.service.letGo();
    EXPECT_TRUE(app.shows("Confirmer · 390 000 F"));
    app.press("Escape");
    app.service.holdBack("GET /imeis");
    app.scan("490154203237518");
    // This number has a right check digit but belongs to no phone in stock. The F2 that waited for
    // it must not open the payment.
    app.press("F2");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Ce téléphone n’est pas dans votre stock."));
    EXPECT_TRUE(app.hides("Montant reçu"));
    app.resize({800, 800});
    app.scan(phones[2].imei);
    EXPECT_TRUE(app.shows("… ajouté à la vente."));
}

TEST(Counter, ANumberTypedWhileAnotherIsLookedUpStays) {
    CounterApp app;
    // With the page fully loaded, holding back each GET catches only the lookup of the scan.
    EXPECT_TRUE(app.waitForAnswers());
    app.service.holdBack("GET");
    app.scan(app.phones("Oriva 12").front().imei);
    // Typed into the same field before the scan is answered. The answer may clear only the number
    // it belongs to.
    app.type("IMEI du téléphone vendu", "3599");
    app.service.letGo();
    EXPECT_TRUE(app.shows("… ajouté à la vente."));
    EXPECT_EQ(app.valueOf("IMEI du téléphone vendu"), "3599");
}

TEST(Counter, APhoneOnItsWayTakesThePlaceOfTheOneTakenOut) {
    CounterApp app;
    app.scan(app.phones("Oriva 12").front().imei);
    EXPECT_TRUE(app.shows("IMEI 1/1"));
    // The answer comes when the first phone has already left the basket. It must neither bring
    // that one back nor get lost with it: 260 000 is the second phone alone.
    app.service.holdBack("GET /imeis");
    app.scan(app.phones("Oriva 13").front().imei);
    app.tap("Déplier …");
    app.tap("Retirer du panier");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Encaisser · 260 000 F"));
}

TEST(Counter, ANumberTypedWithoutEnterIsPaidForToo) {
    CounterApp app;
    app.scan(app.phones("Oriva 12").front().imei);
    EXPECT_TRUE(app.shows("… ajouté à la vente."));
    app.type("IMEI du téléphone vendu", "35990001301295");
    // F2 treats the number left in the field as if Enter had been pressed, so a wrong one stops
    // the payment. With a right one both phones are paid for: 195 000 + 260 000.
    app.press("F2");
    EXPECT_TRUE(app.shows("Un IMEI compte 15 chiffres — celui-ci en a 14."));
    EXPECT_TRUE(app.hides("Montant reçu"));
    app.type("IMEI du téléphone vendu", app.phones("Oriva 13").front().imei);
    app.press("F2");
    EXPECT_TRUE(app.shows("Confirmer · 455 000 F"));
}

TEST(Counter, APhoneThatSomebodyElseHasSoldIsShownAmongAllOthers) {
    CounterApp app;
    const QString sold = app.phones("Oriva 12").front().imei;
    for (const char* model : {"Oriva 12", "Oriva 13", "Oriva 14"}) app.scan(app.phones(model).front().imei);
    EXPECT_TRUE(app.shows("Encaisser · 895 000 F"));
    app.press("F2");
    EXPECT_TRUE(app.shows("Montant reçu"));
    // Sold elsewhere while the payment is open, so only the recording of the sale can find out.
    for (server::Device& device : app.shop().devices)
        if (device.imei == sold) device.state = "vendu";
    app.press("Return");
    EXPECT_TRUE(app.shows("L’appareil " + sold + " n’est plus en stock."));
    // Among three phones the field with the refused number gets the focus, so the next scan goes
    // where it is needed.
    EXPECT_TRUE(app.waitUntil([&] {
        const auto* field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        return field && field->text() == sold;
    }));
    // phones() now leaves out the sold one, so this is another phone of the same model. It takes
    // the refused number's place, and the total stays at 895 000.
    app.scan(app.phones("Oriva 12")[1].imei);
    EXPECT_TRUE(app.hides(sold)) << "another one replaces it";
    EXPECT_TRUE(app.shows("Encaisser · 895 000 F"));
}

TEST(Counter, AModelThatSomebodyElseHasSoldOutLeavesTheGridOnceItIsTapped) {
    CounterApp app;
    app.tap("Téléphones…");
    EXPECT_TRUE(app.shows("Kalyo K05 KK-05 — 64 Go"));
    // The grid still shows the model, for the app isn't told. The tap makes it look, refuse the
    // article and drop the tile.
    for (const server::Device& sold : app.phones("Kalyo K05"))
        server::find(app.shop().devices, sold.id)->state = "vendu";
    app.tap("Kalyo K05…");
    EXPECT_TRUE(app.shows("Kalyo K05 …: il n’y en a plus en stock."));
    EXPECT_TRUE(app.hides("Kalyo K05 KK-05 — 64 Go"));
}

TEST(Counter, NoTileMovesUnderThePointerWhenOthersSellOut) {
    CounterApp app;
    app.waitForAnswers();
    QCursor::setPos(app.stage().mapToGlobal(QPoint{500, 500}));
    const QString soldOut = "Batterie externe 10 000 mAh, 0 en stock, ajouter au panier";  // the first of all
    const auto& products = app.shop().products;
    const auto battery = std::ranges::find(products, QString{"Batterie externe 10 000 mAh"}, &server::Product::name);
    // No piece is left and the app is told so. The tile would go at once, but while the pointer is
    // over the grid it stays and only shows 0: removing it would put another article under a click
    // already on its way.
    std::ranges::find(app.shop().stock, battery->id, &server::StockItem::product)->pieces = 0;
    noteShopDataChange(app.providers());
    noteChanged(app.providers(), {{.id = battery->id}});
    EXPECT_TRUE(app.shows(soldOut));
    QCursor::setPos(app.stage().mapToGlobal(QPoint{}));
    EXPECT_TRUE(app.hides(soldOut));
}

TEST(Counter, WhatIsScannedWhileASaleIsRecordedIsForTheNextClient) {
    CounterApp app;
    const auto phones = app.phones("Oriva 12");
    app.scan(phones[0].imei);
    EXPECT_TRUE(app.shows("IMEI 1/1"));
    app.press("F2");
    EXPECT_TRUE(app.shows("Montant reçu"));
    app.service.holdBack("POST /ventes");
    // Held back and then failing: the second phone is scanned while nobody knows how the sale will
    // end.
    app.service.failWith(500, "POST /ventes", 1);
    app.press("Return");
    app.scan(phones[1].imei);
    app.service.letGo();
    // The basket still belongs to the first client, so the scan can't go into it. It is listed for
    // scanning again, not dropped in silence.
    EXPECT_TRUE(app.shows("Scanné pendant l’attente, à scanner de nouveau :"));
    EXPECT_TRUE(app.shows(phones[1].imei));

    app.tap("Encaisser…");
    EXPECT_TRUE(app.shows("Montant reçu"));
    app.service.holdBack("POST /ventes");
    app.press("Return");
    app.scan(phones[1].imei);
    app.scan(phones[2].imei);
    app.service.letGo();
    // This time the sale goes through, and both phones scanned meanwhile form the next basket. Had
    // they joined the running sale, its basket would have shown three.
    EXPECT_TRUE(app.shows("IMEI 2/2"));
    EXPECT_TRUE(app.hides("Nouvelle vente")) << "it has begun";
    EXPECT_EQ(app.sold(), 1);
}

// A phone can be scanned whatever has the focus, which then holds what it held before.
TEST(Counter, AScanIsHeardWhereverTheFocusIs) {
    CounterApp app;
    const auto phones = app.phones("Oriva 12");
    app.type("Rechercher un produit …", "câble");
    app.scan(phones[0].imei);
    EXPECT_TRUE(app.shows("IMEI 1/1"));
    // The digits of the scan must not end up in the field that had the focus.
    EXPECT_EQ(app.valueOf("Rechercher un produit …"), "câble");

    app.tap("Déplier …");
    app.type("195000");
    app.scan(phones[1].imei);
    EXPECT_TRUE(app.shows("IMEI 2/2"));
    EXPECT_EQ(app.valueOf("Prix unitaire"), "195.000");

    app.stage().setFocus();  // nobody's, as after a click beside everything
    app.scan(phones[2].imei);
    EXPECT_TRUE(app.shows("IMEI 3/3"));

    app.press("F2");
    EXPECT_TRUE(app.shows("Montant reçu"));
    app.scan(phones[3].imei);
    // An open payment has a fixed amount, so a phone can't be added behind it. The amount stays at
    // 3 x 195 000.
    EXPECT_TRUE(app.shows("Terminez l’encaissement avant de scanner."));
    EXPECT_EQ(app.valueOf("Montant reçu"), "585.000");
    // A gun that types too slowly can't be told from a person, so its digits do land in the
    // amount. Fifteen digits are refused there, and nothing is sold.
    app.type("Montant reçu", phones[3].imei);  // as a slower gun does
    app.press("Return");
    EXPECT_TRUE(app.shows("Ce nombre est trop grand."));
    EXPECT_EQ(app.sold(), 0);
}

TEST(Counter, AMissingPriceIsTypedRightAfterTheScan) {
    ShopApp app;
    server::Shop& shop = app.service.world().shops.front();
    server::Device& phone = *std::ranges::find(shop.devices, "en_stock", &server::Device::state);
    // Both prices are cleared: with only the phone's at 0, that of its model would be used.
    phone.price = server::find(shop.products, phone.product)->price = 0;
    app.open("/comptoir");
    app.scan(phone.imei);
    EXPECT_TRUE(app.shows("IMEI 1/1"));
    // The scan has put the focus on the missing price. Enter closes it and leads back to the field
    // for the next scan.
    app.type("250000\n");
    EXPECT_EQ(app.valueOf("Prix unitaire"), "250.000");
    EXPECT_TRUE(app.waitUntil([&app] { return app.focusIsOn("IMEI du téléphone vendu"); }));
}

TEST(Counter, AMissingPriceIsTypedRightAfterTheClick) {
    ShopApp app;
    server::Product& cable = *server::find(app.service.world().shops.front().products, 29);
    cable.price = 0;
    app.open("/comptoir");
    app.tap(cable.name + "…");
    EXPECT_TRUE(app.waitUntil([&app] { return app.focusIsOn("Prix unitaire"); }));
    app.type("1500");
    EXPECT_EQ(app.valueOf("Prix unitaire"), "1.500");
    // The next article has a price, so its line needs no field, and the focus goes back to the
    // scan.
    app.tap("Carte mémoire 64 Go…");
    EXPECT_TRUE(app.hides("Prix unitaire")) << "it is known, as that of the next article";
    EXPECT_TRUE(app.focusIsOn("IMEI du téléphone vendu"));
}

TEST(Counter, AClickedPhoneWaitsForItsNumber) {
    CounterApp app;
    const auto phones = app.phones("Oriva 12");
    app.type("Rechercher un produit …", "oriva 12");
    app.tap("Oriva 12 …");
    // A click counts a phone without saying which one. Two units now wait for a number, and F2 is
    // refused until both have one.
    app.tap("Oriva 12 …");
    EXPECT_TRUE(app.shows("IMEI 0/2"));
    app.press("F2");
    EXPECT_TRUE(app.shows("Oriva 12 OR-1202 128 Go : scannez ou tapez l’IMEI de chaque téléphone."));
    // The two digits after the fifteenth are cut off, so the same phone without them is recognised
    // as already there.
    app.scan(phones[0].imei + "01");  // some guns add to it
    EXPECT_TRUE(app.shows("IMEI 1/2"));
    app.scan(phones[0].imei);
    EXPECT_TRUE(app.shows("Ce téléphone est déjà dans la vente."));
    app.type(phones[1].imei);  // by hand
    app.press("Return");
    EXPECT_TRUE(app.shows("IMEI 2/2"));
    app.press("F2");
    EXPECT_TRUE(app.shows("Montant reçu"));
    app.press("Return");
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));
    EXPECT_EQ(app.sent()["lignes"][0]["imeis"], Json({phones[0].imei.toStdString(), phones[1].imei.toStdString()}));
}

// A large stock takes long to load, and of a very large one some never is.
TEST(Counter, WhatIsTypedIsFoundThoughItIsNotLoadedYet) {
    ShopApp app;
    // Only the first request for the articles is held, and it isn't let go in this test. The hit
    // has to come from a later request, made for what was typed.
    app.service.holdBack("GET /stocks/31/articles", 1);
    app.open("/comptoir");
    app.type("Rechercher un produit …", "oriva 12");
    app.tap("Oriva 12 …");
    EXPECT_TRUE(app.shows("IMEI 0/1"));
}

TEST(Counter, APhoneThatCantBeSoldIsToldApart) {
    CounterApp app;
    app.fill();
    const server::Device inBasket = app.phones("Oriva 12").front(), sold = app.phones("Oriva 13").front();
    server::find(app.shop().devices, sold.id)->state = "vendu";
    server::Device elsewhere = app.phones("Oriva 14").front();
    // Taken out of this shop and put into another one below. The phone was copied before, so the
    // removal doesn't touch it.
    std::erase_if(app.shop().devices, [&](const server::Device& device) { return device.id == elsewhere.id; });
    const auto away = app.phones("Oriva 12");
    // Positions 1 and 2, since the phone at 0 is already in the basket.
    server::find(app.shop().devices, away[1].id)->state = "sav";
    server::find(app.shop().devices, away[2].id)->state = "perdu";
    app.service.world().shops.back().devices.push_back(elsewhere);
    const std::pair<QString, const char*> cases[]{
        {inBasket.imei, "Ce téléphone est déjà dans la vente."},
        {sold.imei, "Vous avez déjà vendu ce téléphone."},
        {elsewhere.imei,
         "Ce téléphone est dans le stock d’un autre vendeur Tolvi : demandez-lui de vous le transférer."},
        {away[1].imei, "Ce téléphone est en réparation : remettez-le en stock avant de le vendre."},
        {away[2].imei, "Ce téléphone est déclaré perdu : remettez-le en stock avant de le vendre."},
        {"49015420323751", "Un IMEI compte 15 chiffres — celui-ci en a 14."},
        {"490154203237519", "Ce numéro est mal lu : sa clé de contrôle ne tombe pas juste."},
        {"490154203237518", "Ce téléphone n’est pas dans votre stock."}};
    // The refused number stays in the field to be corrected. The last case must remain last: the
    // button pressed after the loop belongs to a phone that isn't in stock.
    for (const auto& [number, message] : cases) {
        app.type("IMEI du téléphone vendu", number + "\n");
        EXPECT_TRUE(app.shows(message));
        EXPECT_EQ(app.valueOf("IMEI du téléphone vendu"), number);
    }
    app.tap("Le vendre hors stock");
    EXPECT_TRUE(app.shows("490154203237518"));
}

TEST(Counter, TheClientsOldPhonePaysAPart) {
    CounterApp app;
    app.fill();
    server::Device old = app.phones("Oriva 11").front();
    // Sold once by this shop and so in the client's hands. The scan recognises it and fills in
    // what it is.
    server::find(app.shop().devices, old.id)->state = "vendu";
    app.tap("Ajouter une reprise ou un échange");
    EXPECT_TRUE(app.shows("Le client ajoute"));
    app.scan(old.imei);
    EXPECT_TRUE(app.shows("Comme neuf"));
    app.type("Le client ajoute", "120000");
    app.tap("Valider l’échange");
    EXPECT_TRUE(app.shows("Reprise : Oriva 11 64 Go · " + old.imei));
    app.press("F2, Return");
    EXPECT_TRUE(app.shows("Son prix d’achat"));
    // The sale is already recorded with what the client adds, and the price of the old phone is
    // asked for afterwards. The 79 000 typed next is the rest of its worth: 199 000 - 120 000.
    EXPECT_EQ(app.sent()["complement_echange"], 120'000);
    app.type("79000");
    app.press("Return");
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));
    EXPECT_TRUE(app.shows("Repris en échange"));
    // The phone is in stock again as the newest device, under its old number.
    EXPECT_EQ(app.phones("Oriva 11").back().imei, old.imei);

    app.correctLast();
    EXPECT_TRUE(app.shows("Le client ajoute 120 000 F."));
    app.tap("Enregistrer");
    // A correction records the sale anew, so the phone must be named again or the trade be given
    // up.
    EXPECT_TRUE(app.shows("Indiquez de nouveau le téléphone repris, ou retirez l’échange."));
    app.tap("Le client donne son téléphone");
    app.scan(old.imei);  // it is in stock by now
    EXPECT_TRUE(app.shows("Comme neuf"));
    app.type("120000");
    EXPECT_EQ(app.valueOf("Le client ajoute"), "120.000");
    app.tap("Valider l’échange");
    app.tap("Enregistrer");
    app.tap("Modifier");
    EXPECT_TRUE(app.shows("Vente modifiée : …")) << "it isn't entered again";

    app.correctLast();
    app.tap("Retirer l’échange");
    // An empty amount stands for the whole total. It is needed since the 120 000 no longer covers
    // the goods once the trade is gone.
    app.type("Montant payé", "");  // all of it, without the phone
    app.tap("Enregistrer");
    app.tap("Modifier");
    EXPECT_TRUE(app.shows("Rendre son téléphone au client"));
    // The number is asked for before the phone leaves the stock, so that the right one is handed
    // back.
    app.scan(old.imei);
    app.tap("Oui, le rendre");
    EXPECT_TRUE(app.waitUntil([&] { return app.phones("Oriva 11").back().imei != old.imei; }));
}

TEST(Counter, WhatTheClientAddsIsAskedForAgainWhenTheGoodsHaveChanged) {
    CounterApp app;
    app.fill();
    app.tap("Ajouter une reprise ou un échange");
    server::Device old = app.phones("Oriva 11").front();
    server::find(app.shop().devices, old.id)->state = "vendu";
    app.scan(old.imei);
    EXPECT_TRUE(app.shows("Comme neuf"));
    app.type("Le client ajoute", "120000");
    app.tap("Valider l’échange");
    app.tap("Déplier Câble USB-C 1 m");
    EXPECT_TRUE(app.shows("Échange : seul compte ce que le client ajoute."));
    // The 120 000 was agreed on for goods worth 199 000. With a third cable they are worth 201
    // 000, so F2 asks again and doesn't guess the new amount.
    app.tap("Un de plus");
    app.press("F2");
    EXPECT_TRUE(app.shows("Le panier a changé : combien le client ajoute-t-il maintenant ? …"));
    app.type("122000");
    app.press("Return");
    EXPECT_TRUE(app.shows("Confirmer · 122 000 F"));
    EXPECT_EQ(app.sold(), 0);
}

TEST(Counter, ATradedPhoneIsntForgottenWhereTheSellerHasNothingToDoWithTheStock) {
    ShopApp app{ShopApp::nobody};
    // Set before signing in, so the session has these rights from the start: sales, but not the
    // stock.
    app.service.world().accountCalled(logins::employee.phone)->memberships.front().access = {"ventes"};
    app.signIn(logins::employee);
    app.open("/comptoir");
    app.tap("Câble USB-C 1 m…");
    EXPECT_TRUE(app.hides("Nouveau stock"));
    app.tap("Ajouter une reprise ou un échange");
    const auto& devices = app.service.world().shops.front().devices;
    const QString old = std::ranges::find(devices, QString{"vendu"}, &server::Device::state)->imei;
    app.scan(old);
    EXPECT_TRUE(app.shows("Comme neuf"));
    app.type("Le client ajoute", "0");
    app.tap("Valider l’échange");
    EXPECT_TRUE(app.shows("Reprise : …"));
    app.press("F2, Return");
    EXPECT_TRUE(app.shows("Son téléphone reste à entrer en stock"));
    // This seller can't enter the phone into the stock. Its number goes into the notes of the
    // sale, where somebody who can will find it.
    EXPECT_TRUE(jsonText(app.service.lastRequest("POST /ventes").body["notes"]).contains(old));
    app.tap("Compris");
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));

    const auto correct = [&app] {
        app.tap("Modifier");
        app.tap("Continuer");
    };
    const auto record = [&app] {
        app.tap("Espèces");
        app.tap("Enregistrer");
        app.tap("Modifier");
    };
    app.tap("Facture et détail");
    correct();
    app.tap("Le client donne son téléphone");
    app.scan(old);
    EXPECT_TRUE(app.shows("Comme neuf"));
    app.tap("Valider l’échange");
    record();
    // The trade was the same before and after the correction, so there is no hint about the stock
    // this time. Giving the trade up changes where the phone is, and the hint comes again.
    EXPECT_TRUE(app.shows("Vente modifiée : …")) << "the phone stays here";
    correct();
    app.tap("Retirer l’échange");
    app.type("Montant payé", "");
    record();
    app.tap("Compris");
    EXPECT_TRUE(app.shows("Vente modifiée : …")) << "the client has it back";
}

TEST(Counter, WhoWasMovedToAnotherShopSellsNothingOfTheLastOneThere) {
    CounterApp app{{1280, 800}, logins::employee};
    const server::Shop &shop = app.service.world().shops[0], &other = app.service.world().shops[1];
    app.tap("Câble USB-C 1 m…");
    app.press("F2");
    // The payment is ready and nothing is being loaded, so the app still believes in the old shop
    // when the membership changes.
    app.waitForAnswers();
    const size_t sold = other.sales.size();
    app.service.world().accountCalled(logins::employee.phone)->memberships = {{other.id, "gerant"}};
    app.press("Return");
    EXPECT_TRUE(app.shows("… : ce que vous aviez commencé n’y est pas enregistré. …"));
    EXPECT_TRUE(app.shows("Panier vide"));
    EXPECT_EQ(other.sales.size(), sold);
    // The request names the shop the basket was made in. Without that, the service would take the
    // sale for one of the new shop.
    EXPECT_EQ(app.service.lastRequest("POST /ventes").header("X-Boutique"), QString::number(shop.id));
}

TEST(Counter, NamesTheDepotThatItShowsUnlessItIsTheShopsOwn) {
    CounterApp app;
    EXPECT_TRUE(app.shows("Cliquez sur un produit ou scannez un IMEI, puis F2."));
    app.providers().set(selectedStockIdProvider, app.shop().depots.back().id);
    EXPECT_TRUE(app.shows("Vous voyez le dépôt « Réserve »."));
    app.tap("Nouveau stock");
    EXPECT_TRUE(app.shows("… Dépôt : Réserve"));
}

// An empty basket shows nothing that was agreed on with the client before.
TEST(Counter, TheNextClientInheritsNothing) {
    CounterApp app;
    const auto agree = [&app] {
        app.fill();
        app.tap("Remise et TVA");
        app.tap("En FCFA");
        app.type("Remise (FCFA)", "1000");
        app.tap("Appliquer la TVA 18 %");
        // 199 000 less 1 000, plus 18 % tax, is 233 640.
        EXPECT_TRUE(app.shows("Encaisser · 233 640 F"));
    };
    const auto takeOut = [&app](const QString& article) {
        app.tap("Déplier " + article);
        app.tap("Retirer du panier");
    };
    const auto expectNothingLeft = [&] {
        app.tap("Câble USB-C 1 m…");
        EXPECT_TRUE(app.shows("Encaisser · 2 000 F"));
        app.tap("Remise et TVA");
        // The field being there at all shows that the discount is back in percent, as nobody has
        // chosen an amount in francs.
        EXPECT_EQ(app.valueOf("Remise (%)"), "");
        takeOut("Câble USB-C 1 m");
    };
    // The agreement is dropped in two ways: first by taking the articles out one by one, then by
    // selling them.
    agree();
    takeOut("Câble USB-C 1 m");
    takeOut("Oriva 12 …");
    EXPECT_TRUE(app.hides("… ajouté à la vente."));
    expectNothingLeft();
    agree();
    app.press("F2, Return");
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));
    app.press("Return");
    expectNothingLeft();
}

TEST(Counter, ASaleInProgressOutlivesALookElsewhere) {
    CounterApp app;
    app.fill();
    app.tap("Déplier Câble USB-C 1 m");
    app.type("1750");
    app.tap("Clients");
    EXPECT_TRUE(app.hides("Panier"));
    goOrPush(app.providers(), "/comptoir");
    // The line is still unfolded with the typed price: 195 000 + 2 x 1 750 makes 198 500.
    EXPECT_EQ(app.valueOf("Prix unitaire"), "1.750");
    EXPECT_TRUE(app.shows("Encaisser · 198 500 F"));
}

// Each request fails in each way: the screen agrees with what the service holds, and nothing typed is lost.
TEST(Counter, NothingIsSoldTwiceOrLostWhenTheServiceFails) {
    const auto cut = [](LocalService& service, const QString& line) { service.cutAnswer(line, 1); };
    const auto slow = [](LocalService& service, const QString& line) { service.holdBack(line); };
    const auto gone = [](LocalService& service, const QString& line) { service.dropConnection(line); };
    const auto broken = [](LocalService& service, const QString& line) { service.failWith(500, line); };
    const auto unreadable = [](LocalService& service, const QString& line) { service.answerInstead("<html>", line); };
    const char *nothing = nullptr, *unreachable = "Impossible de joindre Tolvi. Vérifiez votre connexion.",
               *lost = "La connexion a coupé : rien n’a été enregistré. Réessayez.", *failure = "Tolvi a une panne.",
               *unclear = "Une erreur est survenue.";
    // A case names the request that goes wrong, how it does, and the message expected. Without a
    // message the app gets through by itself. The cut answer to the sale is such a case: the sale
    // was recorded, and the app finds it.
    struct {
        const char* line;
        std::function<void(LocalService& service, const QString& line)> goesWrong;
        const char* told;
    } const cases[]{
        {"GET /ventes", slow, nothing},       {"GET /ventes", gone, unreachable}, {"GET /ventes", broken, failure},
        {"GET /ventes", unreadable, unclear}, {"POST /ventes", slow, nothing},    {"POST /ventes", cut, nothing},
        {"POST /ventes", gone, lost},         {"POST /ventes", broken, failure},  {"POST /ventes", unreadable, lost}};
    for (const auto& [line, goesWrong, told] : cases) {
        SCOPED_TRACE(std::string{line} + ", " + (told ? told : "found again"));
        // Compares pointers and not texts, which works because the cases hold the very pointer
        // called lost. The clock is made before the app, so the app runs on it from the start.
        const auto clock = told == lost ? std::make_unique<ManualClock>() : nullptr;  // it is looked for a while
        CounterApp app;
        app.fill();
        goesWrong(app.service, line);
        app.press("F2, Return");
        app.service.letGo();
        if (clock) EXPECT_TRUE(app.shows("La connexion a coupé : Tolvi vérifie si la vente est enregistrée…"));
        if (clock) app.pass(*clock, 15s);
        // With a message, nothing was sold and the basket is whole, so the same keys sell it once
        // the service is well again. Either way exactly one sale must exist in the end.
        if (told) {
            EXPECT_TRUE(app.shows(told));
            EXPECT_TRUE(app.shows("Encaisser · 199 000 F"));
            EXPECT_EQ(app.sold(), 0);
            app.service.behave();
            app.press("F2, Return");
        }
        EXPECT_TRUE(app.shows("Vente enregistrée : stock sorti, marge calculée."));
        EXPECT_EQ(app.sold(), 1);
    }
}

TEST(Counter, AnEmptiedBasketLeavesItsDoubtBehind) {
    CounterApp app;
    app.scan(app.phones("Oriva 12").front().imei);
    EXPECT_TRUE(app.shows("IMEI 1/1"));
    app.press("F2");
    EXPECT_TRUE(app.shows("Montant reçu"));
    app.waitForAnswers();
    app.service.cutAnswer("POST /ventes", 1);
    // The sale is recorded, but its answer is cut and no lookup gets through, so the app is left
    // in doubt.
    app.service.dropConnection("GET");
    app.press("Return");
    EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore si c’est enregistré…"));
    app.tap("Déplier …");
    app.tap("Retirer du panier");
    app.tap("Abandonner");
    app.service.behave();
    app.scan(app.phones("Oriva 13").front().imei);  // the next client's
    EXPECT_TRUE(app.shows("IMEI 1/1"));
    app.press("F2, Return");
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));
    // The lost sale and the new one. Had the doubt stayed with the next basket, the app might have
    // taken the first sale for this one and not sent it.
    EXPECT_EQ(app.sold(), 2);
}

TEST(Counter, HeldKeysAndImpatientClicksSellNothingByThemselves) {
    CounterApp app;
    app.fill();
    const auto hold = [&app](Qt::Key key) {
        for (int i = 0; i < 20; ++i) {
            // From the second event on the key is marked as repeating, which is how Qt tells a
            // held key from one pressed again. The receiver is looked up each time, since the
            // focus moves when the payment opens.
            QKeyEvent press{QEvent::KeyPress, key, {}, {}, i > 0};
            QApplication::sendEvent(QApplication::focusWidget(), &press);
            app.waitUntil([] { return true; });
        }
    };
    hold(Qt::Key_F2);
    EXPECT_TRUE(app.shows("MONTANT À ENCAISSER"));
    // Pressed twice, F2 would confirm the payment; held down, it must only open it.
    EXPECT_EQ(app.service.countRequests("POST /ventes"), 0);
    app.service.holdBack("POST /ventes");
    hold(Qt::Key_Return);
    app.service.letGo();
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));
    EXPECT_EQ(app.sold(), 1);
}

TEST(Counter, APhoneOfAnotherPriceCostsThatAlsoWhenItsNumberIsTyped) {
    CounterApp app;
    const server::Device phone = app.phones("Oriva 12").front();
    // The model costs 195 000. The click can't know which phone it will be, so the line changes
    // its price once the number is typed.
    server::find(app.shop().devices, phone.id)->price = 151'000;
    app.type("Rechercher un produit …", "oriva 12");
    app.tap("Oriva 12 …");
    app.type("IMEI #1", phone.imei);
    EXPECT_TRUE(app.shows("1 × 151 000 F"));
}

// The client has not taken out any money yet.
TEST(Counter, WhatTheServiceWouldRefuseIsSaidBeforeThePayment) {
    CounterApp app;
    const QString other = app.phones("Oriva 13").front().imei;
    app.waitForAnswers();
    // Leaves only the first depot's pieces, so that the five cables named below are all there are.
    for (server::StockItem& item : app.shop().stock)
        if (item.depot != app.shop().depots.front().id) item.pieces = 0;
    app.type("Rechercher un produit …", "oriva 12");
    app.tap("Oriva 12 …");
    app.type("IMEI #1", other);
    app.press("F2");
    // The number is a good one, in stock, but of another model than the line it was typed in.
    EXPECT_TRUE(app.shows(other + " correspond à Oriva 13 …, pas à Oriva 12 …"));
    app.tap("Retirer du panier");
    app.type("Rechercher un produit …", "");
    for (int i = 0; i < 5; ++i) app.tap("Câble USB-C 1 m…");
    app.tap("Déplier …");
    app.tap("Un de plus");
    app.press("F2");
    EXPECT_TRUE(app.shows("Câble USB-C 1 m : 6 dans la vente, 5 en stock."));
    app.tap("Un de moins");
    app.tap("Remise et TVA");
    app.tap("En FCFA");
    // Five cables make 10 000, so this is one franc too much.
    app.type("Remise (FCFA)", "10001");
    app.press("F2");
    EXPECT_TRUE(app.shows("La remise dépasse le montant du panier."));
    EXPECT_TRUE(app.hides("MONTANT À ENCAISSER"));
}

TEST(Counter, AfterASaleOnlyWhatWasSoldIsReadAgain) {
    CounterApp app;
    app.fill();
    app.waitForAnswers();
    // Taken when the page has finished loading, or late answers would be counted as the sale's.
    const int before = app.service.countRequests("GET /stocks");
    app.press("F2, Return");
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));
    app.press("Return");
    EXPECT_TRUE(app.shows("Câble USB-C 1 m, 3 en stock, ajouter au panier"));
    app.waitForAnswers();
    // The phone and the cable are read again one by one, not the whole stock. The cable shows 3,
    // the 5 before less the 2 sold.
    EXPECT_EQ(app.service.countRequests("GET /stocks") - before, 2) << "one for each product";
}

TEST(SaleForm, AnEmptyOneIsLeftWithoutAQuestion) {
    ShopApp app;
    app.open("/ventes");
    app.tap("Nouvelle vente");
    app.tap("Autre appareil");
    EXPECT_TRUE(app.shows("Ajouter un appareil"));
    app.press("Escape");
    EXPECT_TRUE(app.hides("Ajouter un appareil"));
    // The first Escape closed the window for a device. This one closes the form, and as nothing
    // was entered no question comes in between.
    app.press("Escape");
    EXPECT_TRUE(app.hides("Le stock sort et la marge se calcule."));
}

TEST(SaleForm, WhatWasSoldIsShownThoughTheLineGoesWithTheSale) {
    ShopApp app;
    const auto& devices = app.service.world().shops.front().devices;
    app.open("/ventes");
    app.tap("Nouvelle vente");
    app.scan(std::ranges::find(devices, "en_stock", &server::Device::state)->imei);
    EXPECT_TRUE(app.shows("1 IMEI sur 1"));
    // The sale is recorded, but its details can't be fetched any more. What the app already knows
    // has to be enough to show it without an error.
    app.loseLineAfter("POST /ventes", [&app] { app.tap("Vendre"); });
    EXPECT_TRUE(app.shows("Vente enregistrée : stock sorti, marge calculée."));
    EXPECT_TRUE(app.shows("Annuler la vente"));
    EXPECT_TRUE(app.hides("Impossible de joindre Tolvi…"));
}

TEST(SaleForm, TellsWhyTheStockIsntThereToChooseFrom) {
    ShopApp app;
    app.service.failWith(500, "GET /stocks");
    app.open("/ventes");
    app.tap("Nouvelle vente");
    app.tap("Choisir dans le stock");
    EXPECT_TRUE(app.shows("Tolvi a une panne."));
    app.service.behave();
    app.tap("Réessayer");
    EXPECT_TRUE(app.shows("Dans votre stock"));
}

TEST(SaleForm, TheStockCanBeSearchedBeforeItHasCome) {
    ShopApp app;
    app.service.holdBack("GET /stocks");
    app.open("/ventes");
    app.tap("Nouvelle vente");
    app.tap("Choisir dans le stock");
    // The two Enters choose the article and accept it. They come before the stock does and are
    // carried out once it is there.
    app.type("cable usb c\n\n");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Modifier Câble USB-C 1 m…"));
}

TEST(SaleForm, WhatIsMissingComesIntoSight) {
    ShopApp app;
    app.open("/ventes");
    app.tap("Nouvelle vente");
    app.tap("Choisir dans le stock");
    app.tap("Câble USB-C 1 m…");
    app.type("Prix de vente", "");
    app.tap("Vendre");
    EXPECT_TRUE(app.focusIsOn("Prix de vente"));
    // The focus alone could sit in a part that is scrolled away. A visible region that isn't empty
    // shows that the form has scrolled to the field.
    EXPECT_FALSE(QApplication::focusWidget()->visibleRegion().isEmpty());
}

TEST(SaleForm, PhonesMoveNothingBesideThem) {
    CounterApp app;
    app.open("/ventes");
    app.tap("Nouvelle vente");
    app.tap("Remise et TVA");
    EXPECT_TRUE(app.shows("Remise (%)"));
    for (const char* model : {"Oriva 11", "Oriva 12", "Oriva 13"}) app.scan(app.phones(model).front().imei);
    EXPECT_TRUE(app.shows("Oriva 13 … ajouté à la vente."));
    // Taps the same spot as the last tap, on "Remise et TVA". It folds the discount away only if
    // the button hasn't moved while three phones were added.
    app.tapAgain();
    EXPECT_TRUE(app.hides("Remise (%)"));
}

TEST(SaleForm, WhyAPhoneIsRefusedStaysInSightAtItsFoot) {
    CounterApp app{{420, 800}};
    const QString number = app.phones("Oriva 12").front().imei;
    app.scan(number);
    EXPECT_TRUE(app.shows("1 IMEI sur 1"));
    for (server::Device& device : app.shop().devices)
        if (device.imei == number) device.state = "vendu";
    app.tap("Enregistrer la vente - …");
    EXPECT_TRUE(app.shows("L’appareil " + number + " n’est plus en stock."));
    app.waitForAnswers();
    EXPECT_TRUE(app.focusIsOn("IMEI du téléphone vendu")) << "for another one";
    // The focus goes to the field for another phone, but the form doesn't scroll there, or the
    // message at its foot would be out of sight.
    EXPECT_TRUE(QApplication::focusWidget()->visibleRegion().isEmpty()) << "the form is at its foot";
}

// The sale's form: narrow windows have it instead of the counter, and sales are corrected in it.
TEST(SaleForm, ASaleIsTypedInFull) {
    CounterApp app{{420, 800}};
    app.tap("Câble USB-C 1 m…");
    app.type("Prix de vente", "");
    app.tap("Enregistrer la vente - …");
    EXPECT_TRUE(app.shows("Indiquez le prix de vente."));
    app.type("Prix de vente", "2500");
    app.tap("Ajouter une garantie");
    app.tap("3 mois");
    app.tap("Valider");
    EXPECT_TRUE(app.shows("Garantie tout sauf écran · 3 mois · offerte"));
    app.type("Montant payé", "1000");
    app.tap("Enregistrer la vente - …");
    // 1 000 paid of 2 500 leaves a debt, and a debt needs a client.
    EXPECT_TRUE(app.shows("Ce client vous devra de l’argent : choisissez-le pour pouvoir le relancer."));
    app.tap("Choisir le client");
    app.type("Nom ou téléphone", "Awa Diop");
    app.tap("Awa Diop…");
    app.tap("Enregistrer la vente - …");
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));
    const Json line = app.sent()["lignes"][0];
    EXPECT_EQ(line["prix_vente_unitaire"], 2'500);
    // Three months are sent as 90 days.
    EXPECT_EQ(line["garantie_jours"], 90);
    EXPECT_EQ(app.sent()["montant_paye"], 1'000);
}

TEST(SaleForm, ACorrectedSaleKeepsItsPhonesAndTakesTheOldOnesPlace) {
    CounterApp app;
    app.fill();
    app.press("F2");
    app.tap("Wave");
    app.press("Return");
    EXPECT_TRUE(app.shows("Vente enregistrée : …"));
    // Kept before the correction, after which the last sale in the list is the new one.
    const qint64 id = app.shop().sales.back().id;
    app.correctLast();
    EXPECT_TRUE(app.shows("Elle sera remplacée par une vente corrigée, à la même date."));
    EXPECT_TRUE(app.shows("1 IMEI sur 1"));
    app.tap("Retirer Câble USB-C 1 m");
    app.type("Prix de vente", "200000");
    EXPECT_EQ(app.valueOf("Montant payé"), "199.000") << "another price is no payment";
    app.tap("Enregistrer");
    // The total is now 200 000 with 199 000 paid. What was paid before the correction isn't raised
    // by itself, so the form stops at the payment.
    EXPECT_TRUE(app.shows("Payé avant la correction.…"));
    EXPECT_TRUE(app.focusIsOn("Montant payé"));
    app.type("Prix de vente", "195000");
    app.tap("Enregistrer");
    app.tap("Modifier");
    EXPECT_TRUE(app.shows("Vente modifiée : …"));
    EXPECT_TRUE(app.hides("Modifier la vente"));
    EXPECT_TRUE(server::find(app.shop().sales, id)->isCancelled);
    EXPECT_EQ(app.shop().sales.back().total(), 195'000);
    // With the total at 195 000, no more than that is sent as paid, and the way of paying is taken
    // over from the old sale.
    EXPECT_EQ(app.sent()["montant_paye"], 195'000);
    EXPECT_EQ(app.sent()["mode_paiement"], "wave");
}
