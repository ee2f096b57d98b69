/*
 * Checks when a downloaded update is announced and when its installer may start. The service is
 * made to offer a version, the manual clock brings the next hourly request, and the fake
 * installers note what is fetched and started. An update waits for a pause in use, for unfinished
 * input and for other windows, and one that is mandatory shortens only the first of these waits.
 */
#include "app/frame/app_update.h"

#include "tests/app/frame/fake_installers.h"
#include "tests/result_of.h"
#include "tests/support/shop_app.h"

namespace {

const QString question = "GET /application/version";

struct AppUpdate : testing::Test {
    void find(bool isMandatory = false, const QString& version = "1.0.37") {
        const Json update{{"disponible", true},
                          {"version", version},
                          {"url", "https://tolvi.invalid/Tolvi-Setup.exe"},
                          {"obligatoire", isMandatory}};
        app.service.answerInstead(writeJson({{"data", update}}), question);
        clock.advance(1h);
        EXPECT_TRUE(app.waitUntil([&] { return installers.calls.contains("fetch " + version); }));
        EXPECT_TRUE(app.hides("…est prête")) << "somebody may be about to click below it";
    }
    void offer(bool isMandatory = false, const QString& version = "1.0.37") {
        find(isMandatory, version);
        // The notice appears only after 30 s without input, which is why find alone leaves it
        // hidden.
        clock.advance(30s);
    }
    bool isStarted() const { return installers.calls.contains("start 1.0.37"); }

    // Declared before the app, so that clock and installers are in place when it is built and
    // still there when it is torn down.
    ManualClock clock;
    FakeInstallers installers;
    ShopApp app;
};

}  // namespace

TEST_F(AppUpdate, WaitsUntilNobodyUsesTheProgram) {
    app.sent(question);
    const Json asked{{"plateforme", "windows"}, {"version", "1.0.36"}};
    EXPECT_EQ(app.service.lastRequest(question).query, asked);
    offer();
    EXPECT_TRUE(app.shows("Tolvi 1.0.37 est prête"));
    // 42 minutes pass, but never 15 in a row without a key, so the installer must not start. The
    // 15 quiet minutes below are what it waits for.
    for (int i = 0; i < 3; ++i) {
        clock.advance(14min);
        app.press("Shift");
    }
    EXPECT_FALSE(isStarted());
    clock.advance(15min);
    EXPECT_TRUE(app.shows("Mise à jour en cours, Tolvi va se rouvrir…"));
    EXPECT_TRUE(isStarted());
}

TEST_F(AppUpdate, IsToldWithTheNextPageWhereSomebodyTypesAllDay) {
    find();
    // 58 s in all, yet the key in between keeps any pause under 30 s. Opening another page shows
    // the notice without one.
    clock.advance(29s);
    app.press("Shift");
    clock.advance(29s);
    EXPECT_TRUE(app.hides("…est prête"));
    app.open("/stock");
    EXPECT_TRUE(app.shows("Tolvi 1.0.37 est prête"));
}

TEST_F(AppUpdate, LosesNothingThatWasTyped) {
    app.open("/dettes");
    app.tap("Nouvelle dette");
    app.type("Montant (FCFA)", "40000");
    // The begun debt holds back even a mandatory update, however long nobody touches the program.
    offer(true);
    EXPECT_TRUE(app.shows("Tolvi 1.0.37 est prête"));
    clock.advance(20min);
    EXPECT_FALSE(isStarted());
    // Cancelling must keep the form and start nothing, which the second round checks first; only
    // giving up the form lets the installer start.
    for (const char* answer : {"Annuler", "Abandonner"}) {
        EXPECT_FALSE(isStarted());
        app.tap("Redémarrer pour mettre à jour");
        app.tap(answer);
    }
    EXPECT_TRUE(app.waitUntil([&] { return isStarted(); }));
}

TEST_F(AppUpdate, StartsByItselfWhenItIsMandatory) {
    offer(true);
    EXPECT_TRUE(app.waitUntil([&] { return isStarted(); }));
}

TEST_F(AppUpdate, ThatDidNotTakeIsStartedAgainOnlyByTheUser) {
    installers.waiting = {"1.0.37"};
    EXPECT_TRUE(resultOf(startWaitingInstaller()));
    // Forgets the start just made, as isStarted would otherwise count it below.
    installers.calls.clear();
    EXPECT_FALSE(resultOf(startWaitingInstaller())) << "the program starts as it was";
    offer(true);
    EXPECT_TRUE(app.shows("Tolvi 1.0.37 est prête"));
    // This version was already tried once, so neither being mandatory nor 20 idle minutes may
    // start it again, or the program could restart for ever.
    clock.advance(20min);
    EXPECT_FALSE(isStarted());
    app.tap("Redémarrer pour mettre à jour");
    EXPECT_TRUE(app.waitUntil([&] { return isStarted(); }));
}

TEST_F(AppUpdate, IsNotInstalledUnaskedWhenItIsNoNewerVersion) {
    // 1.0.36 is the version that runs already. It is fetched and shown, but the calls end with the
    // fetch.
    offer(true, "1.0.36");
    EXPECT_TRUE(app.shows("Tolvi 1.0.36 est prête"));
    clock.advance(20min);
    EXPECT_EQ(installers.calls, QStringList{"fetch 1.0.36"});
}

TEST_F(AppUpdate, WaitsForWhatIsUnfinishedInAnotherWindow) {
    installers.isAnotherWindowHeld = true;
    offer();
    app.tap("Redémarrer pour mettre à jour");
    EXPECT_TRUE(app.shows("Terminez d’abord ce qui est commencé dans l’autre fenêtre."));
    installers.isAnotherWindowHeld = false;
    app.tap("Redémarrer pour mettre à jour");
    EXPECT_TRUE(app.shows("Mise à jour en cours, Tolvi va se rouvrir…"));
}

TEST_F(AppUpdate, GoesOnWithoutAnInstallerThatCanNotBeTrusted) {
    installers.canStart = false;
    offer();
    app.tap("Redémarrer pour mettre à jour");
    EXPECT_TRUE(app.shows("La mise à jour n’a pas pu démarrer"));
    EXPECT_TRUE(app.hides("Redémarrer"));
    // The offer came 30 s after the hour, so this reaches exactly the second hour. With the
    // request at the start, that makes three.
    clock.advance(1h - 30s);  // to the next look, and not beyond: its answer takes real time
    app.sent(question, 3);
    // The service still offers the same version, but it isn't downloaded a second time.
    EXPECT_EQ(installers.calls, (QStringList{"fetch 1.0.37", "start 1.0.37"})) << "its line may be dear";
}

TEST(AppUpdates, AreNotAskedForWhereTheSystemInstallsPrograms) {
    // No installers are set up here, unlike in the fixture, and so not even the question is sent.
    ManualClock clock;
    ShopApp app;
    clock.advance(1h);
    EXPECT_TRUE(app.waitForAnswers());
    EXPECT_EQ(app.service.countRequests(question), 0);
}

TEST(AppUpdates, AreNewerByTheirFirstThreeNumbers) {
    // Measured against 1.0.36: missing numbers count as zero, and in "2.x.0" the first number
    // already decides.
    for (const char* newer : {"1.0.37", "1.1", "2.x.0"}) EXPECT_TRUE(isNewerThanInstalled(newer)) << newer;
    // A fourth number is ignored, and parts are compared as numbers, so 9 is less than 36 although
    // it sorts after it as text.
    for (const char* other : {"1.0.36", "1.0.36.9", "1.0.9", "abc", ""}) EXPECT_FALSE(isNewerThanInstalled(other));
}
