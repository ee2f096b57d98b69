/*
 * Opens dialogs, popovers and notices over a screen and checks who gets the answer, the focus, the
 * clicks and the keys. Answers supplies buttons that open an overlay, wait for it in a coroutine
 * and note what it was closed with; Question is the usual content, closing itself with a value or
 * without one. An OverlayHost has to lie above the context an overlay is opened from. Where a
 * ManualClock is used, it must be moved on before a closed overlay can be expected to have left
 * the screen.
 */
#include "engine/views/overlay.h"
#include "engine/views/close_guard.h"
#include "engine/views/notice.h"

#include <QTest>

#include "engine/views/field.h"
#include "engine/views/layout.h"
#include "engine/views/tab_stops.h"
#include "engine/views/tap.h"
#include "tests/support/test_app.h"

namespace {

View button(const QString& name, std::function<void()> onTap) {
    return Tap{.onTap = std::move(onTap), .child = Box{.padding = 8, .child = Text{name}}};
}

struct Shop {
    QString name;
    bool operator==(const Shop&) const = default;
};

// Asks whether to sell, in the shop it was opened from.
struct Question {
    // The callbacks keep a copy of the context, as they run long after build has returned. "Oui"
    // closes with a value, "Non" with none.
    View build(Context& context) const {
        return Column{.children = {Text{"Vendre chez " + context.find<Shop>().name},
                                   button("Oui", [context] { closeOverlay(context, QString{"vendu"}); }),
                                   button("Non", [context] { closeOverlay(context); })}};
    }
};

// The answers of the overlays that were opened from a screen.
class Answers {
public:
    const QStringList& all() const { return *all_; }

    // The callback holds the shared list rather than this object, so a late answer still has a
    // place to go.
    View opener(const QString& name, Overlay overlay) {
        return Opener{name, [all = all_, overlay](const Context& context) { start(note(all, context, overlay)); }};
    }

private:
    // A view of its own, so that the context it opens from lies where the button lies, below what
    // is provided around it.
    struct Opener {
        QString name;
        std::function<void(const Context&)> open;
        View build(Context& context) const {
            return button(name, [open = open, context] { open(context); });
        }
    };
    // Takes its arguments by value: the coroutine is suspended while the overlay is open, and the
    // button that started it may be gone by then. An overlay closed without a value is noted as
    // "rien".
    static Task<void> note(std::shared_ptr<QStringList> all, Context from, Overlay overlay) {
        const auto answer = co_await showOverlay<QString>(from, overlay);
        *all << answer.value_or("rien");
    }

    std::shared_ptr<QStringList> all_ = std::make_shared<QStringList>();
};

}  // namespace

TEST(Overlay, AnswersAfterItsOpenerIsGoneAndSeesWhatTheOpenerSaw) {
    ManualClock clock;
    Answers answers;
    TestApp app{OverlayHost{Provide<Shop>{{"Awa"}, answers.opener("Ouvrir", {Question{}})}}};
    app.tap("Ouvrir");
    // The opener and the Shop around it leave the tree, but the host stays, and with it the open
    // question, which must still name the shop.
    app.show(OverlayHost{Text{"Autre écran"}});
    EXPECT_TRUE(app.shows("Vendre chez Awa"));
    app.tap("Oui");
    // The answer is there before the clock moves; the second that follows is for the overlay to
    // leave the screen.
    EXPECT_EQ(answers.all(), QStringList{"vendu"});
    clock.advance(1s);
    EXPECT_TRUE(app.hides("Vendre chez Awa"));

    app.show(OverlayHost{answers.opener("Ouvrir", {Question{}})});
    app.tap("Ouvrir");
    // Now the host itself goes while the question is open. Whoever waits must still be answered,
    // here with no value, or the coroutine would never go on.
    app.show(Text{"Sans rien au-dessus"});
    EXPECT_EQ(answers.all(), (QStringList{"vendu", "rien"}));
}

TEST(Overlay, KeepsTheFocusAndGivesItBack) {
    ManualClock clock;
    Answers answers;
    QStringList heard;
    // Notes the place on each F2 that reaches it, which tells where the keys go at that moment.
    const auto hearing = [&](const QString& where, View child) {
        return Shortcuts{{{Qt::Key_F2, [&heard, where] { heard << where; }}}, std::move(child)};
    };
    const View dialog =
        hearing("dialogue", Column{.children = {Text{"Dialogue"}, answers.opener("Plus", {Question{}})}});
    TestApp app{OverlayHost{hearing("écran", answers.opener("Ouvrir", {dialog}))}};
    app.press("Tab, Return, F2");       // opens the dialog
    app.press("Tab, Tab, Return, F2");  // stays in the dialog, and opens the question
    app.press("Escape");                // closes the question only
    EXPECT_TRUE(app.shows("Dialogue"));
    app.press("F2, Escape, F2");
    // F2 was pressed four times but heard three times: the question lies in neither of the two
    // hearing views, and nothing below it may hear the key. After the two Escapes the dialog and
    // then the screen hear it again.
    EXPECT_EQ(heard, (QStringList{"dialogue", "dialogue", "écran"}));
    clock.advance(1s);
    EXPECT_TRUE(app.hides("Dialogue"));
    // Works without a Tab before it, since the focus is back on the button that opened the dialog.
    app.press("Return");
    EXPECT_TRUE(app.shows("Dialogue"));
}

namespace {

// Switched off while it looks up what its dialog will show.
struct SlowOpener {
    class State;
};
// A tap starts open, which first waits for lookUp and then shows the dialog. While isBusy_ is set,
// build gives the button no action, so it can't hold the focus when the dialog comes.
class SlowOpener::State : public ViewState<SlowOpener> {
    Task<void> lookUp() {
        // Lasts until lookUp returns. Were it held in open, the button would stay off as long as
        // the dialog is shown, and the focus could not return to it.
        const auto busy = markMeanwhile(isBusy_);
        co_await delay(1s);
    }
    Task<void> open() {
        co_await lookUp();
        co_await showOverlay<bool>(context(), {Text{"Dialogue"}});
    }
    View build(Context&) override {
        const std::function<void()> tap = [this] { start(open()); };
        return Tap{.onTap = isBusy_ ? nullptr : tap, .child = Text{"Modifier"}};
    }
    bool isBusy_ = false;
};

}  // namespace

TEST(Overlay, GivesTheFocusBackToAButtonThatWasSwitchedOffBefore) {
    ManualClock clock;
    const auto button = [](const char* label) { return Tap{.onTap = [] {}, .child = Text{label}}; };
    TestApp app{OverlayHost{Column{.children = {button("Ajouter"), SlowOpener{}, button("Retirer")}}}};
    // The second Tab reaches the slow button, and Return switches it off for the second that the
    // clock then passes.
    app.press("Tab, Tab, Return");
    clock.advance(1s);
    EXPECT_TRUE(app.shows("Dialogue"));
    app.press("Escape");
    clock.advance(1s);
    EXPECT_TRUE(app.focusIsOn("Modifier"));
    // The look-up has begun again, so the focused button is off. Tab must go on from its place to
    // the next button, not start at the first.
    app.press("Return, Tab");
    EXPECT_TRUE(app.focusIsOn("Retirer")) << "while it is switched off";
}

TEST(Overlay, LeadsBackToWhereItsButtonStoodThoughThatHasGone) {
    ManualClock clock;
    Answers answers;
    // Rows are keyed by their number, so another number in the same place is a new row and not the
    // old one renamed.
    const auto purchases = [&](const QStringList& numbers) {
        Column rows;
        for (const QString& number : numbers)
            rows.children.push_back(keyed(number, answers.opener("Valider " + number, {Question{}})));
        return OverlayHost{rows};
    };
    TestApp app{purchases({"A-1", "A-2", "A-3"})};
    app.tabTo("Valider A-2");
    app.press("Return");
    app.tabTo("Oui");
    // The row whose question is open is replaced. Closing the question finds no button to return
    // to, so the next Tab must lead to the row now in its place.
    app.show(purchases({"A-1", "B-2", "A-3"}));
    app.press("Return");
    clock.advance(1s);
    app.press("Tab");
    EXPECT_TRUE(app.focusIsOn("Valider B-2"));
}

TEST(Overlay, AGuardMayRefuseTheUserButNotTheContent) {
    ManualClock clock;
    Answers answers;
    std::vector<CloseBy> asked;
    // The guard notes how closing was tried and does nothing more, so the overlay stays open.
    const View guarded = CloseGuard{[] { return true; }, [&](CloseBy how, auto) { asked.push_back(how); }, Question{}};
    // A title bar lies beside the area that overlays cover.
    TestApp app{Column{.children = {answers.opener("Ouvrir", {guarded}), Expanded{OverlayHost{Text{"Écran"}}}}}};
    app.tap("Ouvrir");
    clock.advance(1s);
    // Sent to the window rather than to a widget, so that Qt itself finds what lies at that point,
    // beside the question.
    QTest::mouseClick(app.stage().windowHandle(), Qt::LeftButton, {}, {5, 300});
    app.press("Escape");
    EXPECT_EQ(asked, (std::vector{CloseBy::ClickOutside, CloseBy::Escape}));
    EXPECT_TRUE(answers.all().empty());
    // The content closes itself without the guard being asked: asked still has its two entries
    // afterwards.
    app.tap("Non");
    EXPECT_EQ(answers.all(), QStringList{"rien"});
    EXPECT_EQ(asked.size(), 2);
}

namespace {

// A null point stands for "not found", so a text exactly at (0, 0) would be passed over. The
// corners expected below all differ from it.
QPointF positionOf(const QString& text, const Part& from) {
    if (from.spokenText() == text) return from.boundsInWindow().topLeft();
    for (const Part* child : from.children())
        if (const QPointF position = positionOf(text, *child); !position.isNull()) return position;
    return {};
}

}  // namespace

TEST(Overlay, ChoicesOpenedByAKeyHaveTheFirstOneReadyForTheNextKey) {
    Answers answers;
    // Measured hands over the context inside the overlay, which closeOverlay needs to know what to
    // close.
    const auto choice = [](const QString& name) -> View {
        return Measured{[name](Context& context, QSizeF) {
            return button(name, [context, name] { closeOverlay(context, name); });
        }};
    };
    const View choices = ArrowRows{Column{.children = {choice("Téléphones"), choice("Tablettes")}}};
    TestApp app{OverlayHost{answers.opener("Que voulez-vous entrer ?", {.content = choices})}};
    app.tap("Que voulez-vous entrer ?");
    EXPECT_FALSE(app.focusIsOn("Téléphones")) << "the hand is at the mouse";
    app.press("Escape");
    app.tabTo("Que voulez-vous entrer ?");
    app.press("Return");
    EXPECT_TRUE(app.focusIsOn("Téléphones"));
    // Down moves from the first choice to the second. The first answer in the list, "rien", comes
    // from the Escape after the mouse had opened it.
    app.press("Down, Return");
    EXPECT_TRUE(app.waitUntil([&] { return answers.all() == QStringList{"rien", "Tablettes"}; }));
}

TEST(Overlay, APopoverStaysAtItsButtonAndInSight) {
    struct Case {
        const char* name;
        QPointF button;  // its position, in shares of the window
        // The point of the button, and the point of the popover that is laid on it, both in shares
        // of their own size.
        QPointF corner, own;
        QPointF expected;  // the popover's corner, in a window of 400 by 300
    };
    // The button is 40 by 30, the menu 100 by 100. The popover keeps 4 from its button and 8 from
    // the window's edge. In the first case the button's lower right corner is (400, 30), which
    // would put the menu at (300, 34); the edge moves it to 292. In the second it would end at
    // 404, below the window, so it goes above the button: 270 - 4 - 100 = 166.
    const Case cases[] = {
        {"below, right edges aligned", {1, 0}, {1, 1}, {1, 0}, {292, 34}},
        {"above when there is no room below", {1, 1}, {1, 1}, {1, 0}, {292, 166}},
        {"centred above", {0.5, 1}, {0.5, 0}, {0.5, 1}, {150, 166}},
        {"moved in from the edge", {0, 0}, {1, 1}, {1, 0}, {8, 34}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        ManualClock clock;
        Context at;
        const View menu = Box{.width = 100, .height = 100, .child = Text{"Menu"}};
        const View opener =
            Measured{[&](Context& context, QSizeF) { return at = context, Box{.width = 40, .height = 30}; }};
        TestApp app{OverlayHost{Aligned{each.button.x(), each.button.y(), opener}}, {}, {400, 300}};
        // The lambda takes copies and captures nothing: its own object is gone while the coroutine
        // still waits.
        start([](Context at, Overlay overlay) -> Task<void> { co_await showOverlay<bool>(at, overlay); }(
                                                  at, popover(at, menu, each.corner, each.own)));
        clock.advance(1s);
        EXPECT_EQ(positionOf("Menu", app.stage().root()), each.expected);
    }
}

TEST(Overlay, APopoverGoesWithItsButton) {
    ManualClock clock;
    Answers answers;
    const auto screen = [](View button, double above = 0) {
        return OverlayHost{Column{.children = {Box{.height = above}, std::move(button), Text{"Écran"}}}};
    };
    const View opener = Measured{[&](Context& at, QSizeF) { return answers.opener("Menu", popover(at, Question{})); }};
    TestApp app{screen(opener)};
    // First the same button 40 pixels lower, then no button at all. Both must close the popover
    // and answer without a value.
    for (const View& next : {screen(opener, 40), screen(Text{"Page étroite"}, 40)}) {
        app.tap("Menu");
        EXPECT_TRUE(app.shows("Oui"));
        app.show(next);
        clock.advance(1s);
        EXPECT_TRUE(app.hides("Oui")) << "it has moved, or is gone";
    }
    EXPECT_EQ(answers.all(), (QStringList{"rien", "rien"}));
}

TEST(Overlay, NoticesGoAfterTheirTimeUnlessThePointerRestsOnThem) {
    ManualClock clock;
    Context at;
    TestApp app{OverlayHost{Measured{[&](Context& context, QSizeF) { return at = context, Text{"Écran"}; }}}};
    showNotice(at, {Text{"Copié"}});
    clock.advance(3s);
    showNotice(at, {Text{"Enregistré"}});
    clock.advance(1s);
    app.hover("Copié");
    // The pointer on one notice stops the time of both: the other is still there when the minute
    // is over. They had used about 4s and 1s, so the older one goes first once the pointer leaves.
    clock.advance(60s);
    EXPECT_TRUE(app.shows("Copié"));
    app.hover("Écran");
    clock.advance(1500ms);
    EXPECT_TRUE(app.hides("Copié"));
    EXPECT_TRUE(app.shows("Enregistré"));
    clock.advance(3s);
    EXPECT_TRUE(app.hides("Enregistré"));
}

TEST(Overlay, AClickOnANoticeLeavesTheFocusWhereItIs) {
    ManualClock clock;
    Context at;
    const TextControl name;
    TestApp app{OverlayHost{
        Measured{[&](Context& context, QSizeF) { return at = context, Field{.control = name, .takesFocus = true}; }}}};
    showNotice(at, {Text{"Copié"}});
    clock.advance(1s);
    app.hover("Copié");
    app.tapAgain();
    app.type("Awa");
    // The typed text arrives in the field, though nothing has focused it again since the click.
    EXPECT_EQ(name.text(), "Awa");
}

TEST(Overlay, NoticesSoonGiveWayToADialog) {
    ManualClock clock;
    Context at;
    const View screen = Measured{[&](Context& context, QSizeF) { return at = context, Text{"Écran"}; }};
    // One host within another, so the rule must hold there too.
    TestApp app{OverlayHost{OverlayHost{screen}}};
    showNotice(at, {Text{"Enregistré"}});
    start([](Context at) -> Task<void> { co_await showOverlay<bool>(at, {Text{"Question"}}); }(at));
    clock.advance(1500ms);
    EXPECT_TRUE(app.shows("Enregistré"));
    // The notice is gone after 2.5s, while in the test of their time one is still shown after 4s.
    clock.advance(1s);
    EXPECT_TRUE(app.hides("Enregistré"));
}

TEST(Overlay, ClicksMeantForItDontReachWhatLiesBelow) {
    int below = 0;
    Answers answers;
    const View screen = Tap{.onTap = [&below] { ++below; }, .child = Aligned{.child = Text{"Dessous"}}};
    TestApp app{OverlayHost{Stack{{screen, Aligned{.x = 0, .y = 0, .child = answers.opener("Ouvrir", {Question{}})}}}}};
    app.tap("Ouvrir");
    app.tap("Oui");
    // A second click at the same point, right after the first has closed the question. It must not
    // fall through to the screen below.
    app.tapAgain();
    EXPECT_EQ(below, 0);
    app.tap("Dessous");
    EXPECT_EQ(below, 1);
}

TEST(Overlay, TellsACutTextWhileThePointerRestsOnIt) {
    const QString name = "El Hadji Mamadou Ndiaye";
    const Tap row{.onTap = [] {}, .child = Column{.children = {Text{"Awa Diop"}, Text{name, {.maxLines = 1}}}}};
    TestApp app{OverlayHost{Column{.across = Across::Start, .children = {Box{.width = 100, .child = row}}}}};
    // Sends the event that Qt sends once the pointer has rested, so the test needn't wait for that
    // delay.
    const auto restOn = [&app](const QString& text) {
        app.hover(text);
        QWidget* pointed = app.stage().childAt(app.stage().mapFromGlobal(QCursor::pos()));
        QHelpEvent rest{QEvent::ToolTip, pointed->mapFromGlobal(QCursor::pos()), QCursor::pos()};
        QApplication::sendEvent(pointed, &rest);
    };
    restOn(name);
    // Once in the row and once in the tip. The other text fits its width, so resting on it takes
    // the tip away and shows none of its own.
    EXPECT_TRUE(app.waitUntil([&] { return app.texts().count(name) == 2; }));
    restOn("Awa Diop");
    EXPECT_TRUE(app.waitUntil([&] { return app.texts().count(name) == 1; }));
    EXPECT_EQ(app.texts().count("Awa Diop"), 1);
}
