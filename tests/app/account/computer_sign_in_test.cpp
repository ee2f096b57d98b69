/*
 * Connects a computer by pointing the phone's camera at a code, with the camera played by a
 * handler on cameraChannel. The page's calls to the camera are recorded in order, while pictures
 * and codes are sent the other way, through cameraEventsChannel. Tests set the permission and the
 * failure before opening the page, then read the page, the recorded calls and the service's
 * tickets.
 */
#include "app/core/navigation.h"
#include "engine/channels/channel_names.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

constexpr auto entry = "Connecter un ordinateur";

struct ComputerSignIn : Test {
    ComputerSignIn() {
        answerChannel(cameraChannel, [this](const QString& method, const Json&, const Reply& reply) {
            calls += method;
            if (method == u"start" && !failure.isEmpty()) return reply.failure(failure, "");
            // Only the question about permission can be answered with false; the other methods
            // succeed, unless "start" was told to fail.
            reply.success(method != u"hasPermission" || isAllowed);
        });
    }
    ~ComputerSignIn() override { answerChannel(cameraChannel, {}); }

    void open() {
        app.open("/compte");
        app.tap(entry);
    }
    static void see(const Json& codes) {
        callChannel(cameraEventsChannel, "read", {{"codes", codes}}, [](const Json&, const auto&) {});
    }

    QStringList calls;
    bool isAllowed = true;
    QString failure;
    ShopApp app{logins::owner, {700, 900}};
};

}  // namespace

TEST_F(ComputerSignIn, ValidatesTheCodeThatTheCameraReads) {
    server::World& world = app.service.world();
    // "abc" is valid for a minute. "gone" has no ticket, so the service refuses it below.
    world.qrTickets["abc"].expiry = now().addMilliseconds(60'000);
    open();
    EXPECT_TRUE(app.shows("Sur l’ordinateur, ouvrez Tolvi : visez le code affiché."));
    // A picture of 4 × 2 pixels at four bytes each: 32 bytes of 0x7f, an even grey that the check
    // of the pixel below recognises.
    callChannel(cameraEventsChannel, "seen", {{"width", 4}, {"height", 2}, {"pixels", QByteArray{4 * 2 * 4, '\x7f'}}},
                [](const Json&, const auto&) {});
    see({"https://example.com"});
    EXPECT_TRUE(app.shows("Ce code n’est pas un code Tolvi."));
    EXPECT_EQ(app.picture().pixelColor(20, 300), QColor(0x7f, 0x7f, 0x7f)) << "it covers the page";

    // The prefix is right, so the page asks its question, and the refusal comes after "Connecter".
    see({"tolvi-connexion:gone"});
    app.tap("Connecter");
    EXPECT_TRUE(app.shows("Ce code a expiré. Visez le nouveau code affiché."));
    // A camera goes on reading the code it is held at. The second reading must not open a second
    // question, so one "Annuler" has to be enough.
    see({"tolvi-connexion:abc"});
    see({"tolvi-connexion:abc"});
    app.tap("Annuler");
    EXPECT_TRUE(app.hides("Connecter cet ordinateur ?"));
    EXPECT_FALSE(world.qrTickets["abc"].account);
    // Having been cancelled, the same code may still be asked about again.
    see({"tolvi-connexion:abc"});
    app.tap("Connecter");
    EXPECT_TRUE(app.shows("Ordinateur connecté"));
    EXPECT_TRUE(app.shows("Mon compte"));
    EXPECT_EQ(world.qrTickets["abc"].account, world.accountCalled(logins::owner.phone)->id);
    EXPECT_EQ(calls.last(), "stop");
}

TEST_F(ComputerSignIn, LeavesTheCameraOffBehindAnotherPage) {
    open();
    // Waiting for "start" makes sure that the "stop" below answers the new page and not an earlier
    // state.
    EXPECT_TRUE(app.waitUntil([&] { return calls.last() == "start"; }));
    goOrPush(app.providers(), "/notifications");
    EXPECT_TRUE(app.waitUntil([&] { return calls.last() == "stop"; }));
    EXPECT_EQ(app.location(), "/notifications");
}

TEST_F(ComputerSignIn, SaysWhyTheCameraShowsNothing) {
    // In the first case "start" has no failure set, so that message comes from the refused
    // permission alone.
    const std::tuple<bool, const char*, const char*> cases[] = {
        {false, "", "Tolvi a besoin de la caméra pour lire le code de l’ordinateur.…"},
        {true, notAvailable, "Ce téléphone ne permet pas la lecture de codes.…"},
        {true, notPossible, "La caméra n’a pas pu démarrer.…"}};
    for (const auto& [allowed, code, message] : cases) {
        isAllowed = allowed, failure = code;
        open();
        EXPECT_TRUE(app.shows(message));
        // Leaves the page, so that the next round opens it anew with its own settings.
        app.tap("Retour");
    }
}

// Without the fixture nothing answers the camera channel. "Apparence" is awaited first, for an
// entry is also missing from a page that hasn't appeared yet.
TEST(ComputerSignInWithoutACamera, IsNotOffered) {
    ShopApp app{logins::owner, {700, 900}};
    app.open("/compte");
    EXPECT_TRUE(app.shows("Apparence"));
    EXPECT_TRUE(app.hides(entry));
}
