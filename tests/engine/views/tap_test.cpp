/*
 * Checks when a tappable view acts and when it must not: quick and late clicks, long presses,
 * drags, keys, hover and focus. Most tests log the callbacks in a list or a counter and compare it
 * after each step, so a call too many shows as well as one that is missing. A ManualClock stands
 * in for time where pauses matter, so waits are exact and take no real time. Two components change
 * their own content from within a tap, which checks that input copes with buttons that go or move
 * while they are being handled.
 */
#include "engine/views/tap.h"

#include <QAbstractButton>
#include <QApplication>
#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QTest>

#include "engine/views/drag.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"
#include "engine/views/tab_stops.h"
#include "engine/views/text.h"
#include "tests/support/test_app.h"

namespace {

// A button that goes when it is tapped, while the list goes to its top and the window is made wider.
struct Clearing {
    class State;
};
// All of this happens inside the button's own callback: the rebuild is asked for first, then the
// scroll moves and the window is resized, while the click is still being handled. The boxes of 900
// put the button out of sight at first, so the test has to scroll to it.
class Clearing::State : public ViewState<Clearing> {
    View build(Context&) override {
        const auto clear = [this] {
            isCleared_ = true;
            rebuild();
            scroll_.jumpTo(0);
            context().part()->stage().resize(500, 400);
        };
        const View button = isCleared_ ? View{} : Tap{.onTap = clear, .child = Text{"Effacer"}};
        return Scroll{.control = scroll_,
                      .child = Column{.children = {Box{.height = 900}, button, Box{.height = 900}}}};
    }

    const ScrollControl scroll_;
    bool isCleared_ = false;
};

// The actions of its buttons are fixed while it is built.
struct Basket {
    class State;
};
// The closures keep the count and the index from the time of the build, not the current ones. If
// three clicks met the buttons of one build, the count would be set to 1 three times; it only gets
// to 3 if the view is built anew between them.
class Basket::State : public ViewState<Basket> {
    View build(Context&) override {
        const auto more = [this, count = count_] { count_ = count + 1, rebuild(); };
        Column all{.children = {Tap{.onTap = more, .child = Text{QString{"Un de plus : %1"}.arg(count_)}}}};
        for (int i = 0; i < rows_.size(); ++i)
            all.children.push_back(
                keyed(rows_[i], Tap{.onTap = [this, i] { rows_.removeAt(i), rebuild(); }, .child = Text{rows_[i]}}));
        return all;
    }

    int count_ = 0;
    QStringList rows_{"Retirer Awa", "Retirer Binta", "Retirer Coumba"};
};

// Faster than the program draws.
void clickAtOnce(Stage& stage, const QAbstractButton& button, int times) {
    const QPointF at = button.mapTo(&stage, button.rect().center()), onScreen = stage.mapToGlobal(at);
    for (int i = 0; i < times; ++i) {
        // As Qt does for fast clicks, every second press comes as a double click: press, double
        // click, press for three of them.
        const auto press = i % 2 ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress;
        for (const auto type : {press, QEvent::MouseButtonRelease}) {
            QMouseEvent event{type, at, onScreen, Qt::LeftButton, Qt::LeftButton, {}};
            QCoreApplication::sendEvent(stage.windowHandle(), &event);
        }
    }
}

}  // namespace

TEST(Tap, QuickClicksMeetWhatTheLastOneHasMadeAndTakeOneRow) {
    TestApp app{Basket{}};
    EXPECT_TRUE(app.shows("Un de plus : 0"));
    // Looks the button up afresh on each call, as a rebuild may have replaced it.
    const auto button = [&](int index) { return app.stage().findChildren<QAbstractButton*>().at(index); };
    clickAtOnce(app.stage(), *button(0), 3);
    EXPECT_TRUE(app.shows("Un de plus : 3"));
    // The first click removes Awa, and Binta moves up under the pointer. The second click must not
    // remove her row too, whereas the counting button above, which stays where it is, took all
    // three.
    clickAtOnce(app.stage(), *button(1), 2);
    EXPECT_TRUE(app.hides("Retirer Awa"));
    EXPECT_TRUE(app.shows("Retirer Binta"));
}

// Goes through both ways of acting, as a key and a pointer reach the button by different events
// and it vanishes during either.
TEST(Tap, AButtonMayBeGoneOnceItHasActed) {
    for (const bool isByKey : {false, true}) {
        TestApp app{Clearing{}, {}, {300, 400}};
        app.scrollTo("Effacer");
        if (isByKey)
            app.press("Tab, Space");
        else
            app.tap("Effacer");
        EXPECT_TRUE(app.hides("Effacer"));
    }
}

TEST(Tap, SpaceFlipsASwitchAndEnterDoesNot) {
    int flips = 0;
    TestApp app{Tap{.onTap = [&] { ++flips; }, .role = Role::Switch, .child = Text{"TVA"}}};
    app.press("Tab, Return");
    EXPECT_EQ(flips, 0);
    app.press("Space");
    EXPECT_EQ(flips, 1);
}

// A click on the same button counts however quickly it follows. One on a button that has just
// taken that place is dropped, until the button has been there for a while: 600ms are too few
// here, 1s is enough.
TEST(Tap, ASecondClickIsNotForWhatHasComeThereMeanwhile) {
    ManualClock clock;
    int taps = 0;
    const auto button = [&taps](const char* label) { return Tap{.onTap = [&taps] { ++taps; }, .child = Text{label}}; };
    TestApp app{button("Awa Diop")};
    app.tap("Awa Diop");
    app.tapAgain();
    EXPECT_EQ(taps, 2);
    app.stage().show(Stack{{button("Encaisser")}});
    EXPECT_TRUE(app.shows("Encaisser"));
    app.tapAgain();
    EXPECT_EQ(taps, 2);
    clock.advance(1s);
    app.tapAgain();
    EXPECT_EQ(taps, 3);

    clock.advance(2s);
    app.stage().show(button("Marquer payée"));
    EXPECT_TRUE(app.shows("Marquer payée"));
    // The last tap is 2.6s old by now, so only the short time the new button has been shown can
    // hold this one back.
    clock.advance(600ms);
    app.tapAgain();
    EXPECT_EQ(taps, 3) << "nobody has read it yet";
}

// The empty expanded part pushes the button to the right edge, at 400. In a window of 200 both the
// button and the edge have moved left of the pointer, so no mouse move will tell the button that
// it is no longer hovered.
TEST(Tap, ShowsNoPointerOnceTheWindowHasShrunkFromUnderIt) {
    const auto look = [](const TapState& state) -> View { return Text{state.isHovered ? "Restaurer !" : "Restaurer"}; };
    TestApp app{Row{.children = {Expanded{}, Tap{.onTap = [] {}, .look = look}}}, {}, {400, 100}};
    app.hover("Restaurer");
    EXPECT_TRUE(app.shows("Restaurer !"));
    app.resize({200, 100});
    QEvent leave{QEvent::Leave};  // the system tells this later
    QCoreApplication::sendEvent(app.stage().windowHandle(), &leave);
    EXPECT_TRUE(app.shows("Restaurer"));
}

// A press does one thing at most. Once it has counted as long, neither a small move nor letting go
// may add a tap; if the pointer leaves before the time is up, neither of the two happens.
TEST(Tap, ALongPressIsNoTapHoweverThePointerMoves) {
    ManualClock clock;
    QStringList done;
    TestApp app{Aligned{0, 0,
                        Tap{.onTap = [&] { done << "tap"; },
                            .onLongPress = [&] { done << "long"; },
                            .child = Box{.width = 100, .height = 40, .child = Text{"Carte"}}}}};
    app.hold("Carte");
    clock.advance(600ms);
    app.drag({1, 1});
    app.letGo();
    EXPECT_EQ(done, QStringList{"long"});

    app.hold("Carte");
    // The button is 100 wide, so 300 to the side is well outside it.
    app.drag({300, 0});
    clock.advance(600ms);
    app.letGo();
    EXPECT_EQ(done, QStringList{"long"}) << "the pointer had left";
}

// The click lands on the inner button, which has no long press, so the one of the card around it
// must run, and without the tap of either.
TEST(Tap, TheRightButtonAndTheMenuKeyDoWhatALongPressDoes) {
    QStringList done;
    const View within = Tap{.onTap = [&] { done << "like"; }, .child = Text{"Aimer"}};
    TestApp app{Aligned{0, 0,
                        Tap{.onTap = [&] { done << "tap"; },
                            .onLongPress = [&] { done << "long"; },
                            .child = Column{.children = {Text{"Carte"}, within}}}}};
    app.tabTo("Aimer");
    // The focus only serves to find the widget of the inner button and its centre on the stage.
    const QWidget& like = *QApplication::focusWidget();
    const QPoint there = like.mapTo(&app.stage(), like.rect().center());
    QTest::mouseClick(app.stage().windowHandle(), Qt::RightButton, {}, there);
    EXPECT_TRUE(app.waitUntil([&] { return done == QStringList{"long"}; }));
    app.tabTo("Carte");
    QContextMenuEvent key{QContextMenuEvent::Keyboard, {}};
    QApplication::sendEvent(QApplication::focusWidget(), &key);
    EXPECT_EQ(done, (QStringList{"long", "long"}));
}

// With a hold time of 0 a drag starts by moving alone; with 180ms the press has to last first. In
// both cases 100ms without a move remain a tap, and a real drag ends without one.
TEST(Tap, ADragThatStartsOnAButtonTakesItsTap) {
    ManualClock clock;
    for (const Millis holdTime : {0ms, 180ms}) {
        QStringList done;
        TestApp app{Drag{.holdTime = holdTime,
                         .onStart = [&] { done << "start"; },
                         .onMove = [&](QPointF offset) { done << QString::number(offset.x()); },
                         .onEnd = [&](QPointF, QPointF) { done << "end"; },
                         .child = Tap{.onTap = [&] { done << "tap"; }, .child = Text{"Enregistrer"}}}};
        app.hold("Enregistrer");
        clock.advance(100ms);
        app.letGo();
        clock.advance(200ms);
        EXPECT_EQ(done, QStringList{"tap"});
        app.hold("Enregistrer");
        clock.advance(holdTime);
        app.drag({-30, 0});
        app.letGo();
        // The log goes on from the first half, so its one "tap" is the earlier one; the drag adds
        // only start, offset and end.
        EXPECT_EQ(done, (QStringList{"tap", "start", "-30", "end"}));
    }
}

// The window of 230 is too narrow for the sentence, so the link breaks and has a button on each
// line. Two distinct heights show that it did break, two taps that both parts work.
TEST(Tap, ALinkThatGoesOnInTheNextLineIsTappedOnBoth) {
    int taps = 0;
    TestApp app{
        Paragraph{{{"Vous acceptez nos "}, {"conditions d’utilisation", {}, [&] { ++taps; }}, {"."}}}, {}, {230, 100}};
    std::set<int> lines;
    for (const QWidget* link : app.stage().findChildren<QAbstractButton*>()) {
        lines.insert(link->y());
        QTest::mouseClick(app.stage().windowHandle(), Qt::LeftButton, {}, link->geometry().center());
    }
    EXPECT_EQ(lines.size(), 2);
    EXPECT_EQ(taps, 2);
}

// With 40 above, "Annuler" takes 80 to 120; with 80 above, "Régler" takes that same stretch. The
// pointer rests in it all along, so the hover has to pass from one to the other without any mouse
// event.
TEST(Tap, WhatALayoutBringsUnderARestingPointerIsHovered) {
    const auto button = [](const QString& name) {
        return Tap{.onTap = [] {},
                   .look = [name](const TapState& now) -> View {
                       return Box{.width = 200, .height = 40, .child = Text{now.isHovered ? "→ " + name : name}};
                   }};
    };
    const auto column = [&](double above) {
        return Column{.children = {Box{.height = above}, button("Régler"), button("Annuler")}};
    };
    TestApp app{column(40)};
    app.hover("Annuler");
    app.stage().show(column(80));
    EXPECT_TRUE(app.shows("→ Régler"));
    EXPECT_TRUE(app.shows("Annuler"));
}

// Within the choice an arrow moves the focus and taps what it reaches, follows the layout in both
// directions, and from the last entry goes round to the first. In the list below, Down and Up keep
// to the same button of each row: from 0 two down and one up make 1.
TEST(Tap, ArrowsMakeTheNextChoiceAndLeadToTheNextRow) {
    QString chosen;
    const auto tap = [&chosen](const QString& label, Role role) -> View {
        return Tap{.onTap = [&chosen, label] { chosen = label; }, .role = role, .child = Text{label}};
    };
    const auto row = [&tap](int i) -> View {
        return Row{.gap = 20,
                   .children = {tap(QString{"Vente %1"}.arg(i), Role::Button),
                                tap(QString{"Régler %1"}.arg(i), Role::Button)}};
    };
    TestApp app{Column{.children = {TabGroup{.child = Column{.children = {Row{.children = {tap("Espèces", Role::Radio),
                                                                                           tap("Wave", Role::Radio)}},
                                                                          tap("Orange Money", Role::Radio)}},
                                             .isChoice = true},
                                    Expanded{Scroll{.child = LazyColumn{.count = 60, .row = row}}}}},
                {},
                {300, 400}};
    app.tabTo("Espèces");
    app.press("Right");
    EXPECT_TRUE(app.focusIsOn("Wave"));
    EXPECT_EQ(chosen, "Wave");
    app.press("Left, Down");
    EXPECT_EQ(chosen, "Orange Money") << "beneath it";
    app.press("Right");
    EXPECT_TRUE(app.focusIsOn("Espèces"));
    app.tabTo("Régler 0");
    app.press("Down, Down, Up");
    EXPECT_TRUE(app.focusIsOn("Régler 1"));
}

// The window can't hold 51 rows, so the arrows have to bring in rows that the lazy column hasn't
// built. Tab then goes to what follows the group, not to row 51.
TEST(TabGroup, IsOneStopHoweverManyRowsTheArrowsLeadThrough) {
    const auto tap = [](const QString& label) -> View { return Tap{.onTap = [] {}, .child = Text{label}}; };
    const auto row = [&tap](int i) { return tap(QString{"Vente %1"}.arg(i)); };
    TestApp app{
        Column{.children = {Expanded{TabGroup{Scroll{.child = LazyColumn{.count = 60, .row = row}}}}, tap("Suite")}},
        {},
        {300, 400}};
    app.press("Tab");
    for (int i = 0; i < 50; ++i) app.press("Down");
    EXPECT_TRUE(app.focusIsOn("Vente 50")) << "which wasn't built at first";
    app.press("Tab");
    EXPECT_TRUE(app.focusIsOn("Suite"));
}

// The focus and the mark that shows it are separate: using the mouse hides the mark but leaves the
// focus, and the next use of the keyboard brings it back.
TEST(Tap, TheLineAroundWhatHasTheFocusGoesOnceTheMouseIsUsed) {
    const auto look = [](const TapState& state) -> View {
        return Text{state.isFocused ? "Avec le clavier" : "Vendre"};
    };
    TestApp app{Column{.children = {Tap{.onTap = [] {}, .look = look}, Tap{.onTap = [] {}, .child = Text{"Acheter"}}}}};
    app.press("Tab");
    EXPECT_TRUE(app.shows("Avec le clavier"));
    app.tap("Acheter");
    EXPECT_TRUE(app.shows("Vendre"));
    // The tap on "Acheter" hasn't moved the focus, so this is still the first button.
    QWidget* const sell = app.stage().focusWidget();
    app.press("Tab, Shift+Tab");
    EXPECT_TRUE(app.shows("Avec le clavier"));

    app.tap("Acheter");
    app.stage().setFocus();
    // A key that leads nowhere, pressed so that the keyboard counts as the last thing used. The
    // focus is then given by the program, and the mark must show all the same.
    app.press("F2");
    app.stage().giveFocus(*sell);
    EXPECT_TRUE(app.shows("Avec le clavier")) << "whoever gave it the focus";
}
