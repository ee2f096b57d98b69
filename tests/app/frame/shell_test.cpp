/*
 * Runs the program in a test window and checks what surrounds every page: the title bar, the look,
 * the notices, the banner without a connection, and what the end of a session clears away. Some
 * tests answer the notifications channel with a handler that refers to their locals. There the app
 * lives in an inner block, so it is gone before the handler is taken away, and the handler before
 * the locals.
 */
#include "app/frame/shell.h"

#include <QTest>
#include <QWindow>

#include "app/core/app_settings.h"
#include "app/core/my_shops.h"
#include "app/core/navigation.h"
#include "app/core/offline_cache.h"
#include "app/core/session.h"
#include "app/core/unanswered_writes.h"
#include "app/frame/app_root.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "engine/channels/channel_names.h"
#include "engine/views/motion.h"
#include "tests/app/frame/fake_window.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

QColor colourAt(TestApp& app, QPoint point) { return app.picture().pixelColor(point); }

}  // namespace

TEST(Shell, ALongNoticeLeavesTheControlsOfASmallWindowFree) {
    // The clock stands still, so the notice can't run out before the tap has shown that the button
    // beneath is free.
    ManualClock clock;
    ShopApp app{logins::owner, {900, 600}};
    showToast(app.stage().root().context(),
              {.title = "Votre session ne sera pas gardée",
               .description = "Le trousseau de cet ordinateur n’est pas disponible. Vous devrez vous reconnecter au "
                              "prochain démarrage."});
    app.tap("Scanner un IMEI");
    EXPECT_TRUE(app.shows("Scannez le code-barres…"));
}

TEST(Shell, TheTitleBarMovesAndClosesTheWindow) {
    FakeWindow window;
    ShopApp app{ShopApp::nobody};
    app.tap("Agrandir");
    // The same button undoes the first tap, since the fake window now answers that it is
    // maximised.
    app.tap("Agrandir");
    app.tap("Réduire");
    app.tap("Fermer");
    EXPECT_EQ(window.calls, (QStringList{"maximise", "unmaximise", "minimise", "close"}));

    window.calls.clear();
    QWindow* pointer = app.stage().windowHandle();
    QTest::mouseDClick(pointer, Qt::LeftButton, {}, {300, 20});
    QTest::mousePress(pointer, Qt::LeftButton, {}, {300, 20});
    // The pointer is 2, then 40, then 80 away from where it was pressed, yet the window is asked
    // to drag only once: after that the system moves it.
    for (const int x : {302, 340, 380}) QTest::mouseMove(pointer, {x, 20});
    QTest::mouseRelease(pointer, Qt::LeftButton, {}, {380, 20});
    EXPECT_EQ(window.calls, (QStringList{"maximise", "startDragging"}));
}

TEST(Shell, APageKeepsWhatWasTypedWhateverTheFrameDoes) {
    ShopApp app;
    app.open("/clients");
    app.type("Chercher un nom ou un numéro…", "Awa");
    app.tap("Factures");
    // The page of the invoices lies on top of the clients; taking it away must bring back the same
    // page and not a new one.
    popPage(app.stage().root().children().front()->context());
    EXPECT_EQ(app.valueOf("Chercher un nom ou un numéro…"), "Awa");
    app.type("Sow");
    EXPECT_EQ(app.valueOf("Chercher un nom ou un numéro…"), "Sow") << "the old search was selected";
    app.tap("Passer en sombre");
    // The change of look and both changes of width redraw the frame around the page, and the field
    // has to outlive all three.
    app.resize({600, 800});
    app.resize({1280, 800});
    EXPECT_EQ(app.valueOf("Chercher un nom ou un numéro…"), "Sow");
}

TEST(Shell, TheKeyboardGoesFromAPageToTheMenuAndBackIntoTheNextPage) {
    ShopApp app{logins::owner};
    app.open("/clients");
    EXPECT_TRUE(app.waitForAnswers());
    app.press("Shift+Tab, Shift+Tab, Shift+Tab");  // from the search past “Actualiser” and all tools above the page
    EXPECT_TRUE(app.focusIsOn("Clients")) << "where one is";
    // Home goes to the first entry wherever Up has led, and Down then to the second, the sales.
    app.press("Up, Home, Down, Return");
    EXPECT_EQ(app.location(), "/ventes");
}

TEST(Shell, ChangesBetweenLightAndDark) {
    ManualClock clock;
    ShopApp app;
    app.waitUntil([&] { return app.providers().read(myShopProvider).hasData(); });  // its colour changes the look, too
    // The new look spreads as a circle from the button at the top right. The second point is 936
    // to the left and 640 below the first, so it is reached much later: not yet after 150 ms, but
    // after 550 ms.
    const QPoint nearButton{1200, 60}, farFromIt{264, 700};
    const QColor light = colourAt(app, farFromIt);
    // With motion reduced there would be no circle to catch halfway.
    reduceMotion(false);
    app.tap("Passer en sombre");
    clock.advance(150ms);
    EXPECT_NE(colourAt(app, nearButton), light);
    EXPECT_EQ(colourAt(app, farFromIt), light) << "the circle has yet to come there";
    clock.advance(400ms);
    EXPECT_EQ(colourAt(app, farFromIt), chooseTheme(true, true).background);
    EXPECT_EQ(app.keyStore.texts.at("tolvi_apparence"), "sombre");
    EXPECT_TRUE(app.shows("Passer en clair"));
}

TEST(Shell, TheEndOfASessionLeavesNothingOpenAboveTheScreen) {
    ShopApp app;
    app.tap("Mon compte");
    EXPECT_TRUE(app.shows("Se déconnecter"));
    // The account menu is still open when the service refuses the session, so it has to be closed
    // along with the page beneath.
    app.service.endAllSessions();
    start(refreshSession(app.providers()));
    EXPECT_TRUE(app.hides("Se déconnecter"));
    EXPECT_EQ(app.location(), "/connexion");
}

TEST(Shell, DueNoticesAreThoseOfWhoeverIsSignedIn) {
    std::vector<Json> users;
    answerChannel(notificationsChannel, [&](const QString& method, const Json& arguments, const Reply& reply) {
        if (method == u"showFor") users.push_back(arguments["user"]);
        reply.success();
    });
    {
        ShopApp app;
        const qint64 owner = app.providers().read(sessionProvider).session->utilisateur.id;
        app.service.endAllSessions();
        start(refreshSession(app.providers()));
        EXPECT_TRUE(app.shows("Votre session a expiré…"));
        app.signIn();
        EXPECT_TRUE(app.shows("Tableau de bord"));
        // An expired session is not a departure: until here the notices were asked for under the
        // owner's id alone. Only signing out below sends null as the user.
        EXPECT_THAT(users, Each(owner)) << "who hasn't left";
        start(signOut(app.providers()));
        EXPECT_TRUE(app.waitUntil([&] { return users.back().is_null(); }));
    }
    answerChannel(notificationsChannel, {});
}

TEST(Shell, NoticesGoByTheServicesClock) {
    ManualClock clock;
    Json delay;
    answerChannel(notificationsChannel, [&](const QString& method, const Json& arguments, const Reply& reply) {
        if (method == u"showFor") delay = arguments["clockDelay"];
        reply.success();
    });
    {
        ShopApp app;
        // The service's clock is a day behind, and the program learns of it from the answers to
        // its requests, such as the one for the clients below.
        app.service.daysBehind = 1;
        app.open("/clients");
        EXPECT_TRUE(app.shows("Awa Diop"));
        // Gives the program time to ask for its notices again, now with the delay it has learned.
        clock.advance(1min);
        // A day behind is about -86,400,000 ms. Rounding to whole days gives -1 even if the two
        // clocks differ by a little more or less than that.
        EXPECT_EQ(std::chrono::round<std::chrono::days>(Millis{delay.get<qint64>()}).count(), -1);
    }
    answerChannel(notificationsChannel, {});
}

TEST(Shell, TellsOnceThatTheSessionCanNotBeKept) {
    ShopApp app{ShopApp::nobody};
    // The flag comes before any session, so the notice has to wait for the sign-in instead of
    // being lost.
    app.providers().set(isKeyStoreMissingProvider, true);
    EXPECT_TRUE(app.hides("Votre session ne sera pas gardée")) << "there is none yet";
    app.signIn();
    EXPECT_TRUE(app.shows("Votre session ne sera pas gardée"));
    start(signOut(app.providers()));
    EXPECT_TRUE(app.hides("Votre session ne sera pas gardée")) << "it has ended";
}

TEST(Shell, WhatOtherProgramsPrintIsGoneAtTheStartAndWithTheUser) {
    Surroundings around;
    // The session is stored before the program starts, so that it begins with a user signed in.
    around.storeInAdvance(around.newSession());
    const auto isGone = [] { return !QDir{printingFolder()}.exists(); };
    // The folder has to exist before the app is made, as if an earlier run had left it. It is made
    // once more below to see that signing out clears it, too.
    QDir{}.mkpath(printingFolder());
    TestApp app{AppRoot{}, around.providers};
    EXPECT_TRUE(app.waitUntil(isGone));
    QDir{}.mkpath(printingFolder());
    start(signOut(app.providers()));
    EXPECT_TRUE(app.waitUntil(isGone));
}

TEST(Shell, TellsOnceWhatTheEndOfTheProgramInterrupted) {
    // Each case holds the path of a write, the name of the page that the notice gives for it, and
    // the location to which “Voir” leads.
    const std::tuple<const char*, const char*, const char*> cases[]{
        {"/dettes/1/regler", "Dettes et créances", "/dettes"},
        {"/stocks/1/mouvements 7", "Stock", "/stock"},
        {"/boutiques/3", "Ma boutique", "/ma-boutique"},
        {"/boutiques/3/equipe/2", "Mon équipe", "/equipe"},
        {"/profil", "Mon compte", "/compte"}};
    for (const auto& [key, name, location] : cases) {
        Surroundings around;
        const SessionModel session = around.newSession();
        around.storeInAdvance(session);
        // Notes the write as though the last run had ended before its answer came. With shop 3
        // active the first key becomes “1/3 /dettes/1/regler”.
        UnansweredWrites{supportFolder() + "/sans_reponse.json"}.note(
            QString{"1/%1 %2"}.arg(*session.boutiqueActive).arg(key), {0, now()});
        TestApp app{AppRoot{}, around.providers};
        EXPECT_TRUE(app.shows(QString{"Vérifiez dans « %1 » que votre dernière saisie y est."}.arg(name)));
        app.tap("Voir");
        EXPECT_EQ(currentLocation(app.providers()), location);
        EXPECT_TRUE(app.hides("Un enregistrement a été interrompu"));
        // Signing in again must not bring the notice back, for it was already seen.
        start(signOut(app.providers()));
        EXPECT_TRUE(app.waitUntil([&] { return currentLocation(app.providers()) == "/connexion"; }));
        start(openSession(app.providers(), around.newSession()));
        EXPECT_TRUE(app.shows("Tableau de bord"));
        EXPECT_FALSE(app.texts().contains("Un enregistrement a été interrompu"));
    }
}

TEST(Shell, TheOfflineNoticeSaysHowOldTheDataIs) {
    // One minute past midnight: data of 23:59 is two minutes old and yet “d’hier”, because the
    // calendar day counts and not the hours gone by. Any other day, even one ahead of the clock,
    // is written with its date.
    ManualClock clock{DateTime::local(2026, 12, 5, 0, 1)};
    const std::pair<std::optional<DateTime>, const char*> cases[]{
        {std::nullopt, "Pas de connexion internet"},
        {DateTime::local(2026, 12, 5, 0, 0), "Hors ligne — données de 00:00"},
        {DateTime::local(2026, 12, 4, 23, 59), "Hors ligne — données d’hier 23:59"},
        {DateTime::local(2026, 12, 3, 8, 0), "Hors ligne — données du 03/12 08:00"},
        {DateTime::local(2026, 12, 6, 8, 0), "Hors ligne — données du 06/12 08:00"}};
    for (const auto& [date, text] : cases) EXPECT_EQ(offlineBannerText({true, now(), date}), text);
    // With trouble of the service the text blames Tolvi and not the connection, though the age of
    // the data is told in the same way.
    EXPECT_EQ(offlineBannerText({true, now(), now(), LineTrouble::OfService}), "Panne de Tolvi — données de 00:01");

    ShopApp app;
    // Lets the requests of the start through, so that it is the page of clients that meets the
    // dropped connection.
    app.waitForAnswers();
    app.service.dropConnection();
    app.open("/clients");
    EXPECT_TRUE(app.shows("Pas de connexion internet"));
    app.service.behave();
    app.tap("Réessayer");
    EXPECT_TRUE(app.hides("Pas de connexion internet"));
    app.waitForAnswers();
    app.service.failWith(503);
    app.open("/ventes");
    ShopApp::pass(clock, 3s);  // it may be a part of the service
    EXPECT_TRUE(app.shows("Tolvi a une panne"));
}

TEST(Shell, WhoComesBackByTheBottomBarIsNotOnTheWayToTheNextPage) {
    ShopApp app{logins::owner, {853, 440}};
    app.open("/ventes");
    // Stock stands to the left of Ventes in the bar, so the keys lead to the stock and from there
    // back to the sales.
    app.tabTo("Ventes");
    app.press("Left, Return");
    app.tabTo("Stock");
    app.press("Right, Return");
    app.waitForAnswers();
    EXPECT_EQ(app.location(), "/ventes");
    // The focus must not stay on the tab from which the user has just left.
    EXPECT_FALSE(app.focusIsOn("Stock"));
}
