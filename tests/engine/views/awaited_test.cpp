/*
 * Checks where keys go that are typed while something is still awaited. As long as an Awaited
 * stands, keys are held back; they then reach the field of what arrives, or are given up and told
 * through onKeysForgotten. SlowPage opens its dialog only after its answer is there, and the
 * fixture shares that answer, a count of requests and the page's context with it. So a test
 * decides the order itself: tap, type, resolve, then look at where the text went.
 */
#include "engine/views/awaited.h"

#include <QTest>

#include "engine/views/field.h"
#include "engine/views/layout.h"
#include "engine/views/overlay.h"
#include "engine/views/pages.h"
#include "engine/views/stage.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"
#include "tests/support/test_app.h"

namespace {

struct Dialog {
    View build(Context& context) const {
        return Column{.children = {Field{.spokenLabel = "Montant", .takesFocus = true},
                                   Tap{.onTap = [context] { closeOverlay(context); }, .child = Text{"Fermer"}}}};
    }
};

struct Question {
    View build(Context& context) const {
        return Tap{.onTap = [context] { closeOverlay(context); }, .child = Text{"Oui"}};
    }
};
Task<void> ask(Context page) { co_await showOverlay<Nothing>(page, {.content = Question{}, .position = Stand::Full}); }

// A page whose dialog needs an answer first.
struct SlowPage {
    Promise<bool> answer;
    std::shared_ptr<int> asked;
    // Filled by build, so that a test can open overlays from the page's own context.
    std::shared_ptr<Context> own;

    static Task<void> open(Context page, Promise<bool> answer) {
        // Made before the wait, so that keys are held from the tap on. A false answer ends the
        // coroutine without asking arrives(), and what was typed is for nobody.
        Awaited dialog{page};
        if (!co_await answer || !dialog.arrives()) co_return;
        co_await showOverlay<bool>(page, {.content = Dialog{}});
    }
    View build(Context& context) const {
        *own = context;
        const auto ask = [context, answer = answer, asked = asked] { ++*asked, start(open(context, answer)); };
        return Column{.children = {Tap{.onTap = ask, .child = Text{"Encaisser"}}, Field{.spokenLabel = "Nom"},
                                   Tap{.onTap = [] {}, .child = Text{"Clients"}}}};
    }
};

struct AwaitedTest : testing::Test {
    ~AwaitedTest() override { answer.resolve(false); }  // or the next test's keys would wait for it

    // These three stand before app, whose initializer hands them to SlowPage.
    const Promise<bool> answer;
    const std::shared_ptr<int> asked = std::make_shared<int>();
    const std::shared_ptr<Context> page = std::make_shared<Context>();
    QString forgotten;
    // Declared after forgotten and before app: members go in reverse order, so keys given up while
    // app closes still find both the listener and its string.
    const Subscription listening = onKeysForgotten([this](const auto& keys) {
        for (const QKeyEvent* key : keys) forgotten += key->text();
    });
    TestApp app{OverlayHost{SlowPage{answer, asked, page}}};
};

TEST_F(AwaitedTest, WhatIsTypedMeanwhileIsForWhatComes) {
    app.tap("Encaisser");
    app.type("50000");
    EXPECT_EQ(app.valueOf("Nom"), "");
    answer.resolve(true);
    EXPECT_TRUE(app.waitUntil([this] { return app.valueOf("Montant") == "50000"; }));
    // The held keys are in and the caret stands behind them, so one more 5 makes 500005.
    app.type("5");
    EXPECT_EQ(app.valueOf("Montant"), "500005");
}

TEST_F(AwaitedTest, WhatWasTypedComesBeforeTheNextClick) {
    app.tap("Encaisser");
    app.type("50000");
    const auto click = [this] {
        const QWidget* field = QApplication::focusWidget();
        const QPoint centre = field->mapTo(field->window(), field->rect().center());
        QTest::mouseClick(app.stage().windowHandle(), Qt::LeftButton, {}, centre);
    };
    const auto clickAtOnce = [&] { QMetaObject::invokeMethod(qApp, click, Qt::QueuedConnection); };
    // The first change of focus tells that the dialog's field is there. The click is queued behind
    // it, so that it comes while the held keys may still be on their way.
    QObject::connect(qApp, &QApplication::focusChanged, &app.stage(), clickAtOnce, Qt::SingleShotConnection);
    answer.resolve(true);
    EXPECT_TRUE(app.waitUntil([this] { return app.valueOf("Montant") == "50000"; }));
}

TEST_F(AwaitedTest, WhatIsTypedWaitsForAWindowThatWasLeftMeanwhile) {
    app.tap("Encaisser");
    app.type("500");
    QWidget other;
    other.show();
    // Takes the activation from the stage, so the dialog opens in a window that doesn't have the
    // keyboard. The keys have to wait until the stage is active again.
    other.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
    answer.resolve(true);
    EXPECT_TRUE(app.shows("Fermer"));
    other.hide();
    app.stage().activateWindow();
    EXPECT_TRUE(app.waitUntil([this] { return app.valueOf("Montant") == "500"; }));
}

// Closes once its answer is there and shown.
struct SlowForm {
    Promise<bool> answer;

    static Task<void> submit(Context form, Promise<bool> answer) {
        Awaited end{form};
        co_await answer;
        // Closes only after the next frame, so the form has arrived but is about to go. Its end
        // lets open() go on to the Dialog.
        if (end.arrives()) form.part()->stage().afterFrame([form] { closeOverlay(form); });
    }
    static Task<void> open(Context page, Promise<bool> answer) {
        co_await showOverlay<bool>(page, {.content = SlowForm{answer}});
        co_await showOverlay<bool>(page, {.content = Dialog{}});
    }
    View build(Context& context) const {
        const auto submit = [context, answer = answer] { start(SlowForm::submit(context, answer)); };
        return Field{.spokenLabel = "Modèle", .onSubmitted = submit, .takesFocus = true};
    }
};

TEST_F(AwaitedTest, WhatIsTypedFollowsWhatItIsFor) {
    start(SlowForm::open(*page, answer));
    EXPECT_TRUE(app.shows("Modèle"));
    // K05 fills the form's field, the line break submits it, and 500 comes while submit waits. It
    // must pass over the closing form and end up in the dialog after it.
    app.type("K05\n500");
    answer.resolve(true);
    EXPECT_TRUE(app.shows("Fermer"));
    EXPECT_TRUE(app.waitUntil([this] { return app.valueOf("Montant") == "500"; }));
}

TEST_F(AwaitedTest, WhatWasPressedTakesNoSecondClick) {
    app.tap("Encaisser");
    app.tapAgain();
    EXPECT_EQ(*asked, 1);
}

TEST_F(AwaitedTest, AQuestionOnTheWayIsAnsweredWhereverItStands) {
    ManualClock clock;
    app.tap("Encaisser");
    start(ask(*page));
    EXPECT_TRUE(app.shows("Oui"));
    clock.advance(1s);
    EXPECT_TRUE(app.shows("Oui"));  // and stands still by now
    clock.advance(2s);
    // Three seconds after the question came, a repeated click counts as its answer, though the
    // page still waits for its own.
    app.tapAgain();
    clock.advance(1s);
    EXPECT_TRUE(app.hides("Oui"));
}

TEST_F(AwaitedTest, AKeyThatTypesNothingChangesNothing) {
    start(ask(*page));
    EXPECT_TRUE(app.shows("Oui"));
    // Holds keys until the test ends. Shift carries no text, so there is nothing to hold, and the
    // Escape after it still closes the question.
    const Awaited save;
    app.press("Shift");  // as who silences a screen reader does
    app.press("Escape");
    EXPECT_TRUE(app.hides("Oui"));
}

TEST_F(AwaitedTest, WhoeverTurnsToSomethingElseIsntFollowedThere) {
    // Both rounds use the same page. The answer stays open in the first, so that the second tap on
    // the button finds it still to be awaited.
    for (const bool isByKey : {false, true}) {
        app.tap("Encaisser");
        app.type("12");
        isByKey ? app.press("Escape") : app.tap("Clients");
        EXPECT_TRUE(app.waitUntil([this] { return forgotten == "12"; }));
        forgotten.clear();
        app.type("Nom", "Awa");
        if (isByKey) answer.resolve(true);
        EXPECT_TRUE(app.hides("Fermer"));
        EXPECT_EQ(app.valueOf("Nom"), "Awa");
    }
}

TEST_F(AwaitedTest, APageThatComesByItselfHasTheKeyboard) {
    const Page first{1, SlowPage{answer, asked, page}}, next{2, Dialog{}};
    app.show(PageStack{{first}});
    // Belongs to no page, and nobody asks it whether it arrives: the next page comes by a plain
    // show. So 12 is given up, while 500, typed once that page is there, goes into its field.
    const Awaited save;
    app.type("12");
    app.show(PageStack{{first, next}});
    app.type("500");
    EXPECT_EQ(app.valueOf("Montant"), "500");
    EXPECT_TRUE(app.waitUntil([this] { return forgotten == "12"; }));
}

TEST_F(AwaitedTest, WhatWasTypedForSomethingRefusedGoesNowhere) {
    app.type("Nom", "Awa");
    app.tap("Encaisser");
    app.type("50");
    answer.resolve(false);
    // Comes after the refusal, yet must not fall into the name field that had the focus before. It
    // joins the 50 from earlier, which makes 50000 in one piece.
    app.type("000");  // the hand is still at it
    EXPECT_EQ(app.valueOf("Nom"), "Awa");
    EXPECT_TRUE(app.waitUntil([this] { return forgotten == "50000"; }));
}

}  // namespace
