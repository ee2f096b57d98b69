/*
 * Drives the program in narrow and low windows by taps, keys and raw mouse events, then checks the
 * location, the visible texts and the focus. Where the exact place matters, the mouse events go
 * straight to the stage's window, in its own coordinates. Tests of movement hold a ManualClock and
 * advance it themselves.
 */
#include <QTest>
#include <QWindow>

#include "app/core/navigation.h"
#include "app/frame/frame_parts.h"
#include "app/kit/round_button.h"
#include "engine/views/motion.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

constexpr QSize narrow{480, 800};

size_t openPlaces(const TestApp& app) { return app.providers().read(openPagesProvider).places.size(); }

}  // namespace

TEST(NarrowFrame, TheBarLeavesNoPileOfPages) {
    ShopApp app{logins::owner, narrow};
    // Returning to a tab adds no place: four taps over two tabs give 3 places, and the way back to
    // the dashboard leaves it at 3.
    for (const char* tab : {"Stock", "Ventes", "Stock", "Stock"}) app.tap(tab);
    EXPECT_TRUE(app.isSelected("Stock"));
    EXPECT_EQ(app.location(), "/stock");
    EXPECT_EQ(openPlaces(app), 3);
    app.tap("Tableau");
    EXPECT_EQ(app.location(), "/tableau-de-bord");
    EXPECT_EQ(openPlaces(app), 3);

    app.open("/clients");
    // Two tabs lie between the user and the clients, yet one step back is enough, since changes of
    // tab are not retraced one by one.
    for (const char* tab : {"Stock", "Ventes"}) app.tap(tab);
    app.tap("Retour");
    EXPECT_EQ(app.location(), "/clients") << "where the user came from";
}

TEST(NarrowFrame, ASwipeFromTheEdgeOpensTheMenuByItsSpeedOrItsLength) {
    const struct {
        int length;
        Millis time;
        // The first swipe is short but quick, 60 in 100 ms or 0.6 per millisecond. The others are
        // slow, 0.23 and 0.25, so there the length decides, and its limit lies above 230 and no
        // higher than 250.
        bool opens;
    } cases[]{{60, 100ms, true}, {230, 1000ms, false}, {250, 1000ms, true}};
    for (const auto& [length, time, opens] : cases) {
        ManualClock clock;
        ShopApp app{logins::owner, narrow};
        reduceMotion(false);
        QWindow* pointer = app.stage().windowHandle();
        QTest::mousePress(pointer, Qt::LeftButton, {}, {4, 400});
        // The clock moves before each of ten even steps, so that the swipe has a steady speed: the
        // first case goes 6 further every 10 ms. Multiplying before dividing keeps the last step
        // exactly at 4 + length.
        for (int step = 1; step <= 10; ++step) {
            clock.advance(time / 10);
            QTest::mouseMove(pointer, {4 + length * step / 10, 400});
        }
        QTest::mouseRelease(pointer, Qt::LeftButton, {}, {4 + length, 400});
        // Leaves the menu time to finish its movement before the texts are read.
        clock.advance(500ms);
        EXPECT_EQ(bool(app.texts().contains("PILOTAGE")), opens) << length;
        if (!opens) continue;
        app.tap("Clients");
        clock.advance(500ms);
        EXPECT_EQ(app.location(), "/clients");
        EXPECT_FALSE(app.texts().contains("PILOTAGE"));
    }
}

TEST(NarrowFrame, TheMenuKeepsTheFocusUntilItCloses) {
    ShopApp app{logins::owner, narrow};
    openSideMenu(app.providers());
    EXPECT_TRUE(app.shows("PILOTAGE"));
    // End goes to the last entry of the menu, so the focus shows where the reach of the keyboard
    // stops.
    app.press("Down, End");
    EXPECT_TRUE(app.focusIsOn("Support Tolvi")) << "nothing behind the menu is reached";
    app.press("Escape");
    EXPECT_TRUE(app.hides("PILOTAGE"));
    openSideMenu(app.providers());
    EXPECT_TRUE(app.shows("PILOTAGE"));
    // A menu that was open when the window became wide must not reappear once it is narrow again.
    app.resize({1280, 800});
    app.resize(narrow);
    EXPECT_TRUE(app.hides("PILOTAGE"));
}

TEST(NarrowFrame, TheMenuButtonOffersWhatIsDoneAllDay) {
    ShopApp app{logins::owner, narrow};
    app.tap("Ouvrir le menu");
    app.tap("Entrée en stock");
    EXPECT_TRUE(app.shows("Que voulez-vous entrer ?"));
    app.press("Escape");
    app.tap("Ouvrir le menu");
    app.tap("Toutes les pages");
    EXPECT_TRUE(app.shows("Fournisseurs"));
    app.press("Escape");
    app.tap("Ouvrir le menu");
    app.tap("Nouvelle vente");
    EXPECT_TRUE(app.shows("Enregistrer la vente"));
    // What the menu button offers opens above the page, so the location is still that of the
    // start.
    EXPECT_EQ(app.location(), "/tableau-de-bord");
}

TEST(NarrowFrame, EscapeLeadsBackFromWhatWasOpenedAndAsksBeforeSomethingTypedIsLost) {
    ShopApp app{logins::owner, narrow};
    app.open("/ventes");
    // The first round types nothing and Escape closes the form at once. In the second Escape only
    // raises the question, and the form goes after the tap on “Abandonner”.
    for (const bool isTyped : {false, true}) {
        app.tap("Nouvelle vente");
        EXPECT_TRUE(app.shows("Enregistrer la vente"));
        if (isTyped) app.type("Montant payé", "5000");
        app.press("Escape");
        if (isTyped) app.tap("Abandonner");
        EXPECT_TRUE(app.hides("Enregistrer la vente"));
    }
    app.press("Escape");
    EXPECT_EQ(app.location(), "/ventes") << "a place of the menu stays";
}

TEST(NarrowFrame, TheShadowOfTheBarLeavesThePageItsClicks) {
    constexpr QSize low{853, 440};
    ShopApp app{logins::owner, low};
    app.open("/stock");
    EXPECT_TRUE(app.shows("Références"));
    EXPECT_TRUE(app.waitForAnswers());  // no entry without a depot
    constexpr int barHeight = 56, marginOfTheFoot = 12;
    for (const int x : {500, 650}) {  // the second beside the menu button
        // The height is 440 - 56 - 12 - 2 = 370, two above the margin over the bar, where a shadow
        // could swallow the click.
        QTest::mouseClick(app.stage().windowHandle(), Qt::LeftButton, {},
                          {x, low.height() - barHeight - marginOfTheFoot - 2});
        EXPECT_TRUE(app.shows("Que voulez-vous entrer ?")) << x;
        app.press("Escape");
        EXPECT_TRUE(app.hides("Que voulez-vous entrer ?"));
    }
}

TEST(NarrowFrame, WhatItsBarsHaveOpenedTellsItsEndInAWideWindowToo) {
    for (const QStringList& way : {QStringList{"Entrée"}, QStringList{"Ouvrir le menu", "Entrée en stock"}}) {
        ShopApp app{logins::owner, narrow};
        app.open("/stock");
        for (const QString& step : way) app.tap(step);
        app.tap("Accessoires…");
        app.type("Nom", "Coque");
        app.type("Prix d’achat (unité)", "2500");
        // The window turns wide between typing and saving, so the closing notice must not depend
        // on the frame from which the dialog was opened.
        app.resize({1280, 800});
        app.tap("Entrer en stock");
        EXPECT_TRUE(app.shows("Stock mis à jour.")) << way.join(", ").toStdString();
    }
}

TEST(NarrowFrame, APhoneIsLookedUpThoughTheWindowWasNarrowedMeanwhile) {
    ShopApp app{logins::owner};
    app.tap("Scanner un IMEI");
    // The dialog was opened in the wider window and has to bring its result to the frame that is
    // there when Return is pressed.
    app.resize(narrow);
    // A number with a valid check digit: by the Luhn rule its first fourteen digits add up to 61,
    // so the last must be 9.
    app.type("356938035643809");
    app.press("Return");
    EXPECT_EQ(app.location(), "/imei?numero=356938035643809");
}

TEST(NarrowFrame, TheSheetOfTheNetworkCountsMessages) {
    ShopApp app{logins::owner, narrow};
    start(openNetworkSheet(app.stage().root().children().front()->context()));
    EXPECT_TRUE(app.shows("4 message(s) non lus"));
    app.tap("Messagerie…");
    EXPECT_EQ(app.location(), "/messagerie");
}

TEST(NarrowFrame, TheRoundButtonRunsItsOnlyActionOrAsksWhich) {
    QStringList done;
    const auto action = [&done](const char* label) {
        // The leading colons choose the program's own Action, because the namespace testing brings
        // in one of the same name from gmock. The label is kept as a bare pointer, which is enough
        // for string literals.
        return ::Action{.label = label, .icon = "plus", .onTap = [&done, label] { done << label; }};
    };
    ShopApp app{logins::owner, narrow};
    const Context from = app.stage().root().children().front()->context();
    // With two actions the button is called “Ajouter” and asks which one is meant. With a single
    // one, as below, it bears the name of that action and runs it at the first tap.
    const auto first = pushPage(from, FloatingActions{{}, {action("Vendre"), action("Acheter")}});
    app.tap("Ajouter");
    EXPECT_TRUE(app.shows("Que voulez-vous faire ?"));
    app.tap("Acheter");
    EXPECT_TRUE(app.waitUntil([&] { return done == QStringList{"Acheter"}; }));
    const auto second = pushPage(from, FloatingActions{{}, {action("Nouveau client")}});
    app.tap("Nouveau client");
    EXPECT_EQ(done, QStringList({"Acheter", "Nouveau client"}));
}

TEST(NarrowFrame, TheRoundButtonCoversNoRowOfALowWindow) {
    ShopApp app{logins::owner, {853, 440}};
    app.open("/fournisseurs");
    EXPECT_TRUE(app.shows("Ndar Import"));
    // This point is 44 from the right edge and 108 from the bottom, on a row of the list. The
    // click must reach the supplier there and not the button for a new one.
    QTest::mouseClick(app.stage().windowHandle(), Qt::LeftButton, {}, {809, 332});
    EXPECT_TRUE(app.hides("Nouveau fournisseur")) << "a supplier is shown";
    app.press("Escape");
    app.tap("Nouveau fournisseur");
    EXPECT_TRUE(app.shows("Enregistrer"));
}

TEST(NarrowFrame, WhatASearchFindsComesIntoSightInALowWindow) {
    const struct {
        const char *page, *field, *text;
        int height;
        const char* opened;
    } cases[]{{"/stock/1", "Chercher un IMEI…", "302516", 310, "Vendre celui-ci"},
              {"/comptoir", "Chercher un modèle…", "Câble USB-C", 235, "1 appareil(s)…"}};
    for (const auto& [page, field, text, height, opened] : cases) {
        ShopApp app{logins::owner, {853, 440}};
        app.open(page);
        app.type(field, text);
        // The click goes to a fixed height instead of looking for the text, so it misses if the
        // row found has stayed below the visible part of the page.
        QTest::mouseClick(app.stage().windowHandle(), Qt::LeftButton, {}, {400, height});
        EXPECT_TRUE(app.shows(opened)) << page;
    }
}

TEST(NarrowFrame, ADialogLongerThanALowWindowBeginsAtItsTop) {
    ShopApp app{logins::owner, {853, 440}};
    app.open("/stock");
    app.tap("Entrée");
    // Down and Return take the first row without a pointer, which shows where the keyboard begins
    // in the dialog.
    app.press("Down, Return");
    EXPECT_TRUE(app.shows("Commencez par scanner un appareil")) << "the first row";
    app.press("Escape");

    app.open("/dettes");
    app.tap("Assane Thiaw…");
    app.press("Down, Down, Down");
    EXPECT_TRUE(app.focusIsOn("Voir le client")) << "in the second group";
    app.press("Escape");

    app.open("/budget");
    app.tap("Transférer");
    // The focus reaches the amount a little later. Only then is the click below worth anything,
    // since bringing that field into sight must not push the first choices out at the top.
    EXPECT_TRUE(app.waitUntil([&app] { return app.focusIsOn("Montant"); }));
    QTest::mouseClick(app.stage().windowHandle(), Qt::LeftButton, {}, {80, 184});
    EXPECT_TRUE(app.isSelected("Téléphones")) << "the first choice is in sight";
}
