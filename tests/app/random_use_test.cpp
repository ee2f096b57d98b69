/*
 * Drives the whole program with seeded random input, then checks that it can still be used in the
 * ordinary way. For each seed a new app gets four hundred actions, with the event loop run after
 * each one. After that the service is put right, the session ended, and another login must find a
 * known client. One generator makes all the choices, so adding, removing or moving a draw changes
 * what a given seed does from that point on.
 */
#include <QApplication>
#include <QRandomGenerator>
#include <QTest>
#include <QWheelEvent>

#include "app/core/navigation.h"
#include "app/core/session_store.h"
#include "engine/views/motion.h"
#include "tests/support/shop_app.h"

namespace {

// Somebody who clicks, types and scrolls anywhere, while the service works, is slow or fails. The same number does the
// same things, as far as the machine's speed lets it.
class Hurried {
public:
    Hurried(ShopApp& app, int seed) : app_{app}, random_{quint32(seed)} {}

    void act() {
        // Sixteen equal chances: clicking a control takes six of them, typing two, and the others
        // one each.
        switch (below(16)) {
            case 0 ... 5: return clickControl();
            case 6: return QTest::mouseClick(window(), Qt::LeftButton, {}, somewhere());
            case 7: return QTest::mouseMove(window(), somewhere());
            case 8: return drag();
            case 9 ... 10: return type();
            case 11: return pressKeys();
            case 12: return turnWheel();
            case 13: return goElsewhere();
            case 14: return disturbService();
            // Half the sizes are narrow, 420 to 719 wide, and half wide, 900 to 1399; the height
            // is 500 to 999. The braces make the draws happen from left to right.
            case 15: return app_.resize({below(2) ? 420 + below(300) : 900 + below(500), 500 + below(500)});
        }
    }

private:
    int below(int limit) { return random_.bounded(limit); }
    QWindow* window() { return app_.stage().windowHandle(); }
    // The limit itself is never drawn, so the point stays inside the window whatever its present
    // size.
    QPoint somewhere() { return {below(app_.stage().width()), below(app_.stage().height())}; }

    void clickControl() {
        // Looked up again for every click, since the action before may have destroyed or replaced
        // widgets.
        QWidgetList usable = app_.stage().findChildren<QWidget*>();
        usable.removeIf([](QWidget* each) {
            return !each->isVisible() || !each->isEnabled() || !(each->focusPolicy() & Qt::TabFocus);
        });
        // Nothing can be drawn below zero, nor picked from an empty list.
        if (usable.empty()) return;
        const QWidget* chosen = usable[below(int(usable.size()))];
        const QPoint at = chosen->mapTo(&app_.stage(), chosen->rect().center());
        // A control that is scrolled away can have its centre outside the window. The click goes
        // to the window at that point, so Qt hands it to whatever lies on top there.
        if (app_.stage().rect().contains(at)) QTest::mouseClick(window(), Qt::LeftButton, {}, at);
    }
    void drag() {
        QTest::mousePress(window(), Qt::LeftButton, {}, somewhere());
        // Drawn once, so that the last move and the release happen at the same point.
        const QPoint end = somewhere();
        QTest::mouseMove(window(), end);
        QTest::mouseRelease(window(), Qt::LeftButton, {}, end);
    }
    void type() {
        // The start is 0 to 7 and the length 1 to 6. A piece running past the end is cut short:
        // from 7 with length 6 only "0 Awa" is typed.
        for (const char key : QByteArray{"a1 25000 Awa"}.mid(below(8), 1 + below(6))) QTest::keyClick(window(), key);
    }
    void pressKeys() {
        static constexpr Qt::Key keys[]{Qt::Key_Tab,  Qt::Key_Backtab, Qt::Key_Return, Qt::Key_Escape,
                                        Qt::Key_Up,   Qt::Key_Down,    Qt::Key_Space,  Qt::Key_Backspace,
                                        Qt::Key_Home, Qt::Key_End,     Qt::Key_F2,     Qt::Key_PageDown};
        for (int left = 1 + below(4); left > 0; --left) QTest::keyClick(window(), keys[below(std::size(keys))]);
    }
    void turnWheel() {
        const QPoint at = somewhere();
        QWheelEvent wheel{at,
                          window()->mapToGlobal(at),
                          {},
                          {0, below(2) ? -480 : 240},
                          Qt::NoButton,
                          Qt::NoModifier,
                          Qt::NoScrollPhase,
                          false};
        QSpontaneKeyEvent::setSpontaneous(&wheel);  // or it would go no further than the part below the pointer
        qApp->notify(window(), &wheel);
    }
    void goElsewhere() {
        static constexpr const char* places[]{"/",        "/dettes",    "/dettes/nouvelle",
                                              "/clients", "/espaces",   "/compte/mot-de-passe",
                                              "/stock",   "/conditions"};
        navigateTo(app_.providers(), places[below(std::size(places))]);
    }
    void disturbService() {
        switch (below(7)) {
            case 0 ... 1: return app_.service.behave();
            case 2: return app_.service.answerSlowly(Millis{below(50)});
            case 3: return app_.service.failWith(503, {}, 3);
            case 4: return app_.service.dropConnection({}, 2);
            case 5: return app_.service.answerInstead("{}", {}, 2);
            // The sessions end about once a run: 1/16 × 1/7 × 1/4 is one step in 448, and a run
            // has 400.
            case 6: return below(4) ? app_.service.cutAnswer({}, 2) : app_.service.endAllSessions();
        }
    }

    ShopApp& app_;
    QRandomGenerator random_;
};

}  // namespace

// To look for more, under the sanitizers: TOLVI_SEEDS=100-200 build/sanitize/tests/app_tests --gtest_filter=RandomUse*
TEST(RandomUse, LeavesAProgramThatWorks) {
    // A single number works too: "7" splits into one part, which is both first and last. "100-200"
    // runs 101 seeds, both ends included.
    const QList<QByteArray> seeds = qEnvironmentVariable("TOLVI_SEEDS", "1-4").toLatin1().split('-');
    for (int seed = seeds.front().toInt(); seed <= seeds.back().toInt(); ++seed) {
        SCOPED_TRACE(seed);
        ShopApp app{seed % 2 ? logins::owner : logins::memberOfTwoShops};
        // False only for seeds 1, 5, 9 and so on, which all sign in as the owner; with the default
        // range that is one run in four.
        reduceMotion(seed % 4 != 1);
        Hurried user{app, seed};
        for (int step = 0; step < 400; ++step) {
            user.act();
            QCoreApplication::processEvents();
        }

        // The order matters: trouble left in the service would spoil the new sign-in, and the last
        // random size may be a narrow one. What is tested is the state of the program, not of its
        // surroundings.
        app.service.behave();
        app.resize({1280, 800});
        endSession(app.providers());
        app.open("/connexion");
        app.signIn(logins::employee);  // for whom nothing was kept
        app.open("/clients");
        EXPECT_TRUE(app.shows("Awa Diop"));
    }
}
