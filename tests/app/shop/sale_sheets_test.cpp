/*
 * Opens the counter's sheets for a sale line, a choice of devices, a traded phone and a client,
 * and works them by scan, tap and key against a server that lives in the test. Each sheet runs as
 * a task whose result lands in an optional. That optional stays empty until the sheet closes with
 * a result, so it is both the thing to wait for and the proof that nothing came out. The shop's
 * own records can be read and changed directly, which gives the expected values and plays the part
 * of events elsewhere.
 */
#include <QApplication>
#include <QLineEdit>

#include "app/shop/counter/sale_client_picker.h"
#include "app/shop/counter/sale_line_editor.h"
#include "app/shop/counter/trade_in.h"
#include "app/shop/parts/device_selection.h"
#include "app/shop/services/catalogue.h"
#include "tests/app/shop/sheets_app.h"

namespace {

struct LineApp : SheetsApp {
    void openLine(LineToEdit edit = {}) {
        start(keep(openSaleLineEditor(page, std::move(edit)), &line));
        EXPECT_TRUE(shows("Quantité"));
        // Keys pressed before a field has the focus would go nowhere useful, so a test goes on
        // only once a line edit holds it.
        EXPECT_TRUE(waitUntil([] { return qobject_cast<QLineEdit*>(QApplication::focusWidget()); }));
    }
    bool isDone() {
        return waitUntil([this] { return line.has_value(); });
    }

    std::optional<BasketLine> line;
};

}  // namespace

TEST(SaleLine, PhonesAreScannedIntoItAndEnterAddsThem) {
    LineApp app;
    const server::Device first = app.device("en_stock");
    // A reference, unlike first: the new product must reach the shop's own record, so that both
    // phones belong on one line.
    server::Device& second = app.device("en_stock", 0, 1);
    second.product = first.product;
    app.openLine({.onPickFromStock = [](const ArticleStockModel&) {}});
    // The two extra digits must be dropped again, since imeis is compared with first.imei alone
    // below.
    app.scan(first.imei + "07");  // with the version of its software
    EXPECT_TRUE(app.shows("IMEI : 1 / 1"));
    EXPECT_TRUE(app.hides("Dans mon stock"));
    EXPECT_EQ(app.service.countRequests("GET /catalogue/depuis-imei"), 1);
    // Moves the focus to the price, so the next scan must be taken as a phone and not as digits of
    // the price; unitPrice is checked for that below.
    app.tap("Prix unitaire");
    app.scan(second.imei);
    EXPECT_TRUE(app.shows("IMEI : 2 / 2"));
    app.press("Return");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.line->product.id, first.product);
    EXPECT_EQ(app.line->quantity, 2);
    EXPECT_EQ(app.line->unitPrice, app.product(first).price);
    EXPECT_EQ(app.line->imeis, (QStringList{first.imei, second.imei}));
    EXPECT_FALSE(app.line->offStock);
}

TEST(SaleLine, PhonesScannedOnASlowLineAreAllThere) {
    LineApp app;
    const server::Device first = app.device("en_stock");
    app.openLine();
    // Nothing is known of the first phone until letGo, so two more scans and the tap on "Ajouter"
    // fall into the wait. None may be lost: one phone and the two of the loop make 3.
    app.service.holdBack("GET /catalogue/depuis-imei");
    app.scan(first.imei);
    for (const int number : {1, 2}) {
        server::Device& next = app.device("en_stock", 0, number);
        next.product = first.product;
        app.scan(next.imei);
    }
    app.tap("Ajouter");
    app.service.letGo();
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.line->imeis.size(), 3);
}

// Escape during the wait takes back the tap on "Ajouter" but not the scans: both phones are still
// taken in, and the sheet stays open.
TEST(SaleLine, WhoeverCallsItOffKeepsThePhonesThatWait) {
    LineApp app;
    const server::Device first = app.device("en_stock");
    server::Device& next = app.device("en_stock", 0, 1);
    next.product = first.product;
    app.openLine();
    app.service.holdBack("GET /catalogue/depuis-imei");
    app.scan(first.imei);
    app.scan(next.imei);
    app.tap("Ajouter");
    app.press("Escape");  // not yet
    app.service.letGo();
    // Waiting for both phones first makes sure the answers are in; an empty line checked earlier
    // would prove nothing.
    EXPECT_TRUE(app.shows("IMEI : 2 / 2"));
    EXPECT_FALSE(app.line);
}

TEST(SaleLine, APhoneThatCannotBeSoldIsRefusedWithTheReason) {
    LineApp app;
    const QString listed = app.device("en_stock").imei, inSale = app.device("en_stock", 0, 1).imei;
    const QString foreign = app.device("en_stock", 1).imei, sold = app.device("vendu").imei;
    // A phone that could be sold, but of another model than the listed one. It needs a number
    // because it is entered by that number.
    const auto another = std::ranges::find_if(app.shop().devices, [&app](const server::Device& device) {
        return device.state == "en_stock" && device.product != app.device("en_stock").product && !device.imei.isEmpty();
    });
    const QString other = another->imei;
    // The first five are well-formed numbers refused for where the phone is or what it is; the
    // last two are refused for their form. In 359900010000001 the first 14 digits give a Luhn sum
    // of 24, so the last digit would have to be 6 and not 1.
    const struct {
        QString number, message;
    } cases[]{
        {listed, "Ce numéro est déjà dans la liste."},
        {inSale, "Ce téléphone est déjà dans la vente."},
        {foreign, foreign + " : Dans le stock d’un autre vendeur Tolvi : demandez-lui de vous le transférer."},
        {sold, sold + " : Vous avez déjà vendu ce téléphone."},
        {other, other + " : " + app.product(*another).name + " se vend sur une autre ligne."},
        {"359900010000001", "Ce numéro est mal lu : sa clé de contrôle ne tombe pas juste."},
        {"35990001", "Un IMEI compte 15 chiffres — celui-ci en a 8."},
    };
    // The editor holds one line, so it is told which numbers the rest of the sale already
    // contains.
    app.openLine({.numbersInSale = {inSale}});
    app.scan(listed);
    EXPECT_TRUE(app.shows("IMEI : 1 / 1"));
    for (const auto& [number, message] : cases) {
        // The newline enters the number, as Return would.
        app.type("Numéro de l’appareil", number + "\n");
        EXPECT_TRUE(app.shows(message));
        // A refusal must leave the phone already accepted on the line and add none.
        EXPECT_TRUE(app.shows("IMEI : 1 / 1"));
    }
}

// Return while a number is still being checked waits for the verdict. The refusal then keeps the
// sheet open, although the first phone alone would have made a valid line.
TEST(SaleLine, ARefusalThatIsStillOnItsWayIsWaitedFor) {
    LineApp app;
    app.openLine();
    app.scan(app.device("en_stock").imei);
    EXPECT_TRUE(app.shows("IMEI : 1 / 1"));
    // Set after the first phone is in, so that just the check of the second is delayed.
    app.service.holdBack("GET /imeis/verifier");
    app.scan(app.device("vendu").imei);
    app.press("Return");
    app.service.letGo();
    // The "…" stands for the number that begins this message, as in the table of refusals above.
    EXPECT_TRUE(app.shows("… : Vous avez déjà vendu ce téléphone."));
    EXPECT_FALSE(app.line);
}

TEST(SaleLine, APhoneOfSomebodyElseIsSoldOffStockAtThePricePaidForIt) {
    LineApp app;
    const server::Device known = app.device("en_stock");
    // A copy: erase_if moves the elements of devices while it compares them with this number.
    const QString number = known.imei;
    std::erase_if(app.shop().devices, [&](const server::Device& device) { return device.imei == number; });
    app.openLine({.number = number, .unitPrice = 90'000});
    EXPECT_TRUE(app.shows("Pas dans votre stock : il sera vendu hors stock. …"));
    // The first Return is refused because a phone sold off stock needs the price paid for it.
    app.press("Return");
    EXPECT_TRUE(app.shows("Indiquez le prix payé à l’autre vendeur."));
    app.type("100000");  // the refused field has the focus
    // 100 000 paid less 90 000 asked is a loss of 10 000. It is a warning only: the next Return
    // still adds the line.
    EXPECT_TRUE(app.shows("Vendu à perte : 10 000 F de moins que le prix payé."));
    app.type("Acheté chez qui (facultatif)", "Pape");
    app.press("Return");
    ASSERT_TRUE(app.isDone());
    EXPECT_TRUE(app.line->offStock);
    EXPECT_EQ(app.line->unitPrice, 90'000);
    EXPECT_EQ(app.line->purchaseUnitPrice, 100'000);
    EXPECT_EQ(app.line->supplierName, "Pape");
    EXPECT_EQ(app.line->imeis, QStringList{number});
}

TEST(SaleLine, WithoutAConnectionTheModelIsChosenByHandAndTheNumberKept) {
    LineApp app;
    const server::Device device = app.device("en_stock");
    // Loads the catalogue while the server can still be reached, so there are models to choose
    // from once the connection is gone.
    resultOf(app.providers().load(catalogueProvider));
    app.service.dropConnection();
    app.openLine();
    app.scan(device.imei);
    EXPECT_TRUE(app.shows("Pas de réseau : …"));
    app.tap("Modèle : Choisir un modèle");
    app.type(app.product(device).name);
    app.press("Down, Return");
    EXPECT_TRUE(app.shows("IMEI : 1 / 1"));
    // Closing asks first and "Annuler" turns that down, so the line with its number must still be
    // there to add.
    app.tap("Fermer");
    app.tap("Annuler");
    app.tap("Ajouter - …");
    ASSERT_TRUE(app.isDone());
    EXPECT_EQ(app.line->imeis, QStringList{device.imei});
}

TEST(DeviceSelection, DevicesAreTickedByHandByKeyAndByScan) {
    SheetsApp app;
    std::vector<AppareilModel> devices;
    for (qint64 id = 1; id <= 4; ++id)
        devices.push_back({.couleur = "Noir", .id = id, .numeroImei = QString{"35990001000001%1"}.arg(id)});
    std::optional<std::vector<AppareilModel>> picked;
    start(app.keep(openDevicePicker(app.page, "Kalyo K15", devices), &picked));
    EXPECT_FALSE(app.isEnabled("Vendre"));
    // This is the device with id 4. Of the four numbers it alone has the right check digit: the
    // other 14 digits sum to 26, and 4 makes 30.
    app.scan("359900010000014");
    EXPECT_TRUE(app.shows("Vendre (1)"));
    // Tapped twice, so device 3 is ticked and unticked again and doesn't count by this.
    app.tap("35 990001 000001 3");
    app.tap("35 990001 000001 3");
    app.press("Tab, Tab, Space");
    app.press("Return");
    ASSERT_TRUE(app.waitUntil([&] { return picked.has_value(); }));
    // One device from the scan and one from the space bar. Device 4 was ticked first yet comes
    // last, so the result follows the order of the list and not that of ticking.
    ASSERT_EQ(picked->size(), 2);
    EXPECT_EQ(picked->back().id, 4);
}

TEST(TradeIn, PhonesAndWhatTheClientAddsMakeADeal) {
    SheetsApp app;
    const server::Device own = app.device("en_stock"), sold = app.device("vendu"), other = app.device("vendu", 0, 1);
    std::optional<TradeInDeal> deal;
    start(app.keep(openTradeInEditor(app.page, {.total = 200'000}), &deal));
    EXPECT_TRUE(app.shows("Le client ajoute"));
    app.scan(own.imei);
    EXPECT_TRUE(app.shows("Déjà dans votre stock."));
    app.scan(sold.imei);
    // The focus reaches the amount once the sold phone is taken in; the two taps that follow must
    // describe that phone.
    EXPECT_TRUE(app.waitUntil([&] { return app.focusIsOn("Le client ajoute"); }));
    app.tap("Comme neuf");
    app.tap("Écran rayé");
    app.scan(other.imei);  // begins the next phone
    EXPECT_TRUE(app.shows("… · Comme neuf · Écran rayé"));
    EXPECT_TRUE(app.shows("Défauts"));
    // An empty amount isn't read as 0: the deal is held up until a figure is typed, even if
    // nothing is added.
    app.tap("Valider l’échange");
    EXPECT_TRUE(app.shows("Combien le client ajoute ? 0 s’il n’ajoute rien."));
    app.type("60000");
    app.press("Return");
    ASSERT_TRUE(app.waitUntil([&] { return deal.has_value(); }));
    EXPECT_EQ(deal->complement, 60'000);
    ASSERT_EQ(deal->phones.size(), 2);
    EXPECT_EQ(deal->phones.front().product.id, sold.product);
    EXPECT_EQ(deal->phones.front().imei, sold.imei);
    EXPECT_EQ(deal->phones.front().condition, "comme_neuf");
    EXPECT_EQ(deal->phones.front().defects, QStringList{"Écran rayé"});
    // Nobody described the second phone, so it has the condition a phone starts with, and it is
    // part of the deal without having been added by a separate tap.
    EXPECT_EQ(deal->phones.back().condition, "occasion");
}

// Choosing the model by hand skips the lookup by number, so the number is checked when the deal is
// confirmed. Each refusal leaves deal empty.
TEST(TradeIn, NobodyGivesAPhoneThatIsSoldOrInSomebodysStockThoughItsModelIsChosenByHand) {
    SheetsApp app;
    const QString own = app.device("en_stock").imei, foreign = app.device("en_stock", 1).imei;
    const QString inSale = app.device("vendu").imei;
    std::optional<TradeInDeal> deal;
    start(app.keep(openTradeInEditor(app.page, {.total = 200'000, .numbersInSale = {inSale}}), &deal));
    app.type("Le client ajoute", "60000");
    const auto chooseModel = [&app] {
        app.tap("Modèle : Choisir un modèle");
        app.press("Down, Return");
        EXPECT_TRUE(app.shows("Ajouter ce téléphone"));
    };
    const auto expectRefusal = [&](const QString& number, const char* refusal) {
        app.type("IMEI (facultatif)", number);
        app.tap("Valider l’échange");
        EXPECT_TRUE(app.shows(refusal));
        EXPECT_FALSE(deal);
    };
    chooseModel();
    expectRefusal(inSale, "Ce téléphone est dans la vente : il ne se reprend pas.");
    expectRefusal(own, "… : Déjà dans votre stock.");
    // After the refusal of own no model is chosen any more, so one has to be picked again before
    // the next number.
    chooseModel();
    expectRefusal(foreign, "… : Dans le stock d’un autre vendeur Tolvi : …");
}

TEST(TradeIn, AHandedOverPhoneIsTakenIntoStock) {
    SheetsApp app;
    const server::Device sold = app.device("vendu");
    const ProduitModel product{.id = sold.product, .nom = "Kalyo K15", .suiviImei = true};
    // Takes all it needs as parameters, which live in the coroutine's frame while the sheet is
    // open; captures would belong to the lambda object instead.
    const auto open = [](Context page, TradeInPhone phone, std::optional<bool>* isDone) -> Task<void> {
        *isDone = co_await openTradeInStockEntry(page, phone);
    };
    std::optional<bool> isEntered;
    start(open(app.page, {.product = product, .imei = sold.imei, .condition = "occasion"}, &isEntered));
    EXPECT_TRUE(app.shows("Son prix d’achat"));
    app.press("Return");
    EXPECT_TRUE(app.shows("Indiquez son prix d’achat."));
    app.type("70000");
    app.press("Return");
    ASSERT_TRUE(app.waitUntil([&] { return isEntered.has_value(); }));
    EXPECT_TRUE(*isEntered);
    EXPECT_EQ(app.service.countRequests("POST /stocks"), 1);
}

TEST(SaleClient, IsFoundOrAddedAsTyped) {
    SheetsApp app;
    std::optional<ClientModel> client;
    start(app.keep(openSaleClientPicker(app.page), &client));
    EXPECT_TRUE(app.shows("Adama Coly"));
    app.service.failWith(500, "GET /clients");
    app.type("Nom ou téléphone", "Penda Gueye");
    // Waits for the request that carries the whole name, as a search may also go out for part of
    // it.
    EXPECT_TRUE(app.waitUntil(
        [&] { return jsonText(jsonAt(app.service.lastRequest("GET /clients").query, "q")) == "Penda Gueye"; }));
    // The failure must have arrived before the server behaves again, because "Réessayer" is
    // offered on account of it.
    app.waitForAnswers();
    app.service.behave();
    app.tap("Réessayer");
    EXPECT_TRUE(app.shows("Aucun client trouvé"));
    app.tap("Ajouter « Penda Gueye »");
    ASSERT_TRUE(app.waitUntil([&] { return client.has_value(); }));
    EXPECT_EQ(client->nom, "Penda Gueye");
    EXPECT_EQ(app.service.countRequests("POST /clients"), 1);

    // Without this the wait further down would be met at once by the client from the first half.
    client.reset();
    start(app.keep(openSaleClientPicker(app.page), &client));
    app.type("Nom ou téléphone", "77 123 4");
    app.press("Return");
    EXPECT_TRUE(app.shows("Ce numéro de téléphone est trop court.")) << "and is nobody's name";
    app.type("Nom ou téléphone", "awa diop");
    // Once this client has left the list, it fits the new search, and Return can't take somebody
    // from the old one.
    EXPECT_TRUE(app.hides("Adama Coly"));
    app.press("Return");
    ASSERT_TRUE(app.waitUntil([&] { return client.has_value(); }));
    EXPECT_EQ(client->nom, "Awa Diop");
}
