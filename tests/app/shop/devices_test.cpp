/*
 * Checks the card of a single device and the "/imei" page, which tells what is known of a number.
 * DeviceApp holds a reference to a device in the simulated service's own data, so a test can set
 * its state before the card opens, change it behind the card's back, and read what was saved. The
 * card runs as a task on its own while the test acts on the screen, and its result lands in a
 * shared place once it closes. The tests of "/imei" need no card and use ShopApp directly.
 */
#include <gmock/gmock.h>

#include <QImage>

#include "app/shop/stock/device_card.h"
#include "engine/channels/channel_names.h"
#include "tests/app/shop/sheets_app.h"

using namespace testing;

// One device: what is known of it, what is done with it, and what any number tells.

namespace {

// Its check digit is right and no device in the service's data bears it. Doubling every second
// digit and adding up gives 61 for the first fourteen, so the last has to be 9 to reach 70. The
// variants ending in 0 and 8 below are therefore refused.
constexpr auto freeNumber = "356938035643809";

using CardResult = std::shared_ptr<std::optional<DeviceCardResult>>;  // a card may outlive its test
// Both parameters are taken by value and so live in the coroutine itself; references could dangle
// when the card closes after the test.
Task<void> keepResult(Task<std::optional<DeviceCardResult>> card, CardResult result) {
    *result = co_await std::move(card);
}

struct DeviceApp : SheetsApp {
    // Without a number, the device is changed in the service's data before any card has read it.
    explicit DeviceApp(bool hasNumber = true) : device{SheetsApp::device("en_stock")} {
        if (!hasNumber) device.imei.clear();
    }
    // Takes back the answer that choosePhoto may have set, so it doesn't reach the next test.
    ~DeviceApp() { answerChannel(filesChannel, {}); }

    // Loads the product, looks for the device by id among all its lots, and starts the card
    // without waiting for it to close. Changes the card should know from the start have to be made
    // before this call. If no lot holds the device, no card opens and the check at the end fails.
    void openCard() {
        const DetailArticleModel stock = resultOf(providers().load(articleDetailProvider, device.product));
        for (const LotModel& lot : stock.lots)
            for (const AppareilModel& each : lot.appareils)
                if (each.id == device.id)
                    start(keepResult(openDeviceCard(page, device.depot, stock.produit, each), result));
        EXPECT_TRUE(shows("Prix d’achat"));
    }
    // A picture in the test's own folder, which the file dialog gives from now on.
    void choosePhoto(QSize size) {
        QImage photo{size, QImage::Format_RGB32};
        // A new QImage has undefined pixels until it is filled.
        photo.fill(Qt::darkCyan);
        const QString path = folder.filePath("vitre.png");
        EXPECT_TRUE(photo.save(path));
        // The path is copied into the handler, which is called long after this function has
        // returned.
        answerChannel(filesChannel,
                      [path](const QString&, const Json&, const Reply& reply) { reply.success(Json::array({path})); });
    }
    // Waits until the card has closed with a result; a card still open leaves the shared place
    // empty.
    bool isClosed() {
        return waitUntil([this] { return result->has_value(); });
    }

    const QTemporaryDir folder;
    server::Device& device;
    const CardResult result = std::make_shared<std::optional<DeviceCardResult>>();
};

}  // namespace

TEST(DeviceCard, ADeviceWithoutNumberGetsOneAndCanThenBeSold) {
    DeviceApp app{false};
    app.openCard();
    EXPECT_TRUE(app.shows("Appareil sans IMEI"));
    EXPECT_FALSE(app.isEnabled("Vendre celui-ci"));
    app.tap("Renseigner l’IMEI");
    // Only the last digit differs from freeNumber, so the check digit alone gives it away.
    app.scan("356938035643800");
    EXPECT_TRUE(app.shows("Ce numéro est mal lu : sa clé de contrôle ne tombe pas juste."));
    app.scan(freeNumber);
    EXPECT_TRUE(app.shows("Numéro enregistré."));
    EXPECT_TRUE(app.shows("35 693803 564380 9"));
    EXPECT_EQ(app.device.imei, freeNumber);
    EXPECT_TRUE(app.isEnabled("Vendre celui-ci"));
    app.press("Escape");
    // The result is written when the card's task ends, so it may be read only after this.
    ASSERT_TRUE(app.isClosed());
    EXPECT_EQ(*app.result, DeviceCardResult::modifie) << "whoever opened the card is told";
}

TEST(DeviceCard, TellsTheStateOfADeviceWithAPhoto) {
    DeviceApp app;
    app.device.condition = "defectueux";
    app.device.battery = 88;
    app.device.defects = {"Écran rayé"};
    app.openCard();
    EXPECT_TRUE(app.shows("Défectueux"));
    app.tap("État");
    app.type("Batterie (%)", "80");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("80 %"));
    // Only the battery was touched; the condition is sent along unchanged and not reset to a
    // default.
    EXPECT_EQ(app.device.condition, "defectueux");

    app.tap("État");
    app.tap("Occasion");
    // Refused by the form, which stays open for the next value.
    app.type("Batterie (%)", "150");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Entre 0 et 100 %."));
    app.type("Batterie (%)", "79");
    app.tap("Dos fissuré");
    // The dialog's answer has to be in place before the button that opens it is tapped.
    app.choosePhoto({3000, 2000});
    app.tap("Ajouter une photo");
    EXPECT_TRUE(app.shows("Changer"));
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("État enregistré."));
    EXPECT_TRUE(app.shows("79 %"));
    // The defect ticked now is added to the one the device had.
    EXPECT_TRUE(app.shows("Écran rayé, Dos fissuré"));
    EXPECT_EQ(app.device.condition, "occasion");
    const QString line = QString{"POST /stocks/%1/appareils/%2/etat"}.arg(app.device.depot).arg(app.device.id);
    const QImage sent = QImage::fromData(app.service.lastRequest(line).files["photo"]);
    // 3000 by 2000 is scaled by 0.4 before it is sent, and keeps its proportions.
    EXPECT_EQ(sent.size(), QSize(1200, 800));

    app.tap("État");
    app.tap("Retirer");
    app.tap("Enregistrer");
    // Waits on the service's data, because the removal is complete only once it has been saved
    // there.
    EXPECT_TRUE(app.waitUntil([&] { return app.device.photo.isEmpty(); }));
    EXPECT_TRUE(app.hides("Agrandir la photo"));
}

TEST(DeviceCard, TakesADeviceOutOfTheStockOnceTheUserIsSure) {
    const struct {
        const char *action, *confirm, *told, *state;
    } cases[]{{"Perdu", "Déclarer perdu", "Appareil déclaré perdu.", "perdu"},
              {"En SAV", "Envoyer en SAV", "Appareil envoyé en SAV.", "sav"}};
    for (const auto& [action, confirm, told, state] : cases) {
        DeviceApp app;
        app.openCard();
        app.tap(action);
        app.tap("Annuler");
        EXPECT_EQ(app.device.state, "en_stock");
        // Fails one POST only, so the second attempt below goes through.
        app.service.failWith(500, "POST", 1);
        app.tap(action);
        app.tap(confirm);
        EXPECT_TRUE(app.waitUntil([&] { return app.isEnabled(action); })) << "a failure leaves the card open";
        // The failed request isn't repeated by itself; the user has to confirm again.
        EXPECT_EQ(app.service.countRequests("POST"), 1);
        app.tap(action);
        app.tap(confirm);
        EXPECT_TRUE(app.shows(told));
        EXPECT_EQ(app.device.state, state);
        EXPECT_EQ(*app.result, DeviceCardResult::modifie);
    }
}

TEST(DeviceCard, DoesNotLoseADeviceThatAColleagueHasSold) {
    DeviceApp app;
    app.openCard();
    // The card still shows the device in stock, so the refusal has to come from a check made when
    // saving.
    app.device.state = "vendu";
    app.tap("Perdu");
    app.tap("Déclarer perdu");
    EXPECT_TRUE(app.shows("Cet appareil vient d’être vendu."));
    EXPECT_EQ(app.device.state, "vendu");
}

TEST(DeviceCard, ALostDeviceCanBeDeleted) {
    DeviceApp app;
    app.device.state = "perdu";
    app.openCard();
    app.tap("Supprimer");
    // The first tap was on the card, this one answers the question.
    app.tap("Supprimer");
    EXPECT_TRUE(app.shows("Appareil supprimé du stock."));
    EXPECT_EQ(app.service.countRequests("DELETE"), 1);
}

TEST(DeviceCard, PutsADeviceBackIntoStock) {
    const std::pair<const char*, const char*> cases[]{
        {"sav", "Ce téléphone est en réparation : remettez-le en stock avant de le vendre."},
        {"perdu", "Ce téléphone est déclaré perdu : remettez-le en stock avant de le vendre."},
        {"retourne", "Ce téléphone a été rendu par un client : remettez-le en stock avant de le vendre."}};
    for (const auto& [state, reason] : cases) {
        DeviceApp app;
        app.device.state = state;
        app.openCard();
        EXPECT_FALSE(app.isEnabled("Vendre celui-ci"));
        EXPECT_TRUE(app.shows(reason));
        app.tap("Remettre en stock");
        EXPECT_TRUE(app.shows("Appareil remis en stock."));
        EXPECT_TRUE(app.isEnabled("Vendre celui-ci"));
        // An action for devices in stock is offered again, so the open card has taken on the new
        // state.
        EXPECT_TRUE(app.shows("En SAV"));
        EXPECT_EQ(app.device.state, "en_stock");
    }
}

// --- "/imei"

TEST(DeviceVerification, TellsWhatIsKnownOfANumber) {
    // Shop 0 is the user's own, shop 1 another seller's, whose name must not be told. The wide
    // window is checked for one text, the narrow one for a shorter state and a line below it.
    const struct {
        const char* state;
        size_t shop;
        QString wide, narrow, below;
    } cases[]{
        {"en_stock", 0, "Détenteur : Jamm Mobile (vous)", "En stock", "Vous l’aviez acheté"},
        {"en_stock", 1, "Le détenteur actuel n’est pas divulgué.", "En stock",
         "Ce téléphone est dans le stock d’un autre vendeur Tolvi. …"},
        {"vendu", 0, "Vendu", "Vendu", "Vous l’avez vendu"},
    };
    for (const auto& [state, shop, wide, narrow, below] : cases) {
        for (const bool isWide : {true, false}) {
            ShopApp app{logins::owner, isWide ? QSize{1280, 900} : QSize{420, 1400}};
            const auto& devices = app.service.world().shops[shop].devices;
            // The result of the search is used unchecked, so each shop named above needs a device
            // in that state.
            app.open("/imei?numero=" + std::ranges::find(devices, QString{state}, &server::Device::state)->imei);
            EXPECT_TRUE(app.shows("Connu de la plateforme"));
            EXPECT_TRUE(app.shows(isWide ? wide : narrow));
            if (!isWide) EXPECT_TRUE(app.shows(below));
        }
    }
}

TEST(DeviceVerification, TellsMembersNoPurchasePrice) {
    ShopApp app{logins::employee, {420, 1400}};
    const auto& devices = app.service.world().shops.front().devices;
    app.open("/imei?numero=" + std::ranges::find(devices, QString{"en_stock"}, &server::Device::state)->imei);
    // Checked first, so that the price is missing from an answer that has arrived and not from an
    // empty page.
    EXPECT_TRUE(app.shows("Vous l’aviez acheté"));
    EXPECT_TRUE(app.hides("Prix d’achat"));
}

TEST(DeviceVerification, ChecksWhatIsScannedAndSaysWhatIsWrongWithIt) {
    ShopApp app;
    app.open("/imei");
    EXPECT_TRUE(app.shows("Suivi IMEI"));
    app.scan("35693803564380");
    EXPECT_TRUE(app.shows("Un IMEI compte 15 chiffres — celui-ci en a 14."));
    // The line break at the end is the Enter that sends the number off.
    app.type("356938035643808\n");
    EXPECT_TRUE(app.shows("Ce numéro est incomplet ou mal lu : sa clé de contrôle ne tombe pas juste."));
    // Both numbers were refused on the spot, without asking the service.
    EXPECT_EQ(app.service.countRequests("GET /imeis/verifier"), 0);
    app.type(freeNumber + QString{"\n"});
    EXPECT_TRUE(app.shows("Appareil inconnu de Tolvi"));
    app.type(app.service.world().shops.front().devices.front().imei + "\n");  // takes its place
    EXPECT_TRUE(app.hides("Appareil inconnu de Tolvi"));
    EXPECT_TRUE(app.shows("Connu de la plateforme"));
}

TEST(DevicePark, FindsTheShopsDevicesByNumber) {
    ShopApp app;
    const server::Shop& shop = app.service.world().shops.front();
    const auto sold = std::ranges::find(shop.devices, QString{"vendu"}, &server::Device::state);
    app.open("/imei");
    EXPECT_TRUE(app.shows("Appareils suivis"));
    app.type("Numéro IMEI…", sold->imei);
    EXPECT_TRUE(app.shows("Vendu"));
    // The devices in stock have left the list, so the number does filter it.
    EXPECT_TRUE(app.hides("En stock"));
    // Matches no device, so only lifting the filter can bring the others back.
    app.type("Numéro IMEI…", "999999");
    app.tap("Tout afficher");
    EXPECT_TRUE(app.shows("En stock"));
}
