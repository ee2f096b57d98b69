/*
 * Checks how the engine bears with the code that screens hand it. The first test lets a callback
 * run an event loop of its own, in which its screen is taken away, and counts State objects to see
 * that the screen stands until the callback returns and no longer. The second hands in callbacks
 * that throw, from a listener and a timer to painting and row building, and counts the logged
 * messages while the rest goes on working.
 */
#include "engine/screen_code.h"

#include <gmock/gmock.h>

#include <QEventLoop>
#include <QTimer>

#include "engine/views/box.h"
#include "engine/views/drag.h"
#include "engine/views/field.h"
#include "engine/views/layer.h"
#include "engine/views/layout.h"
#include "engine/views/overlay.h"
#include "engine/views/scroll.h"
#include "engine/views/tap.h"
#include "tests/support/test_app.h"

namespace {

// A screen that goes while its own code runs.
const Provider<bool> isSignedIn{[](Ref&) { return true; }};
// Kept by State's constructor and destructor: 1 while the screen stands, 0 once it is gone.
int screensAlive = 0;

struct Screen {
    std::function<View(std::function<void()> act)> view;
    std::function<void()> act;
    class State;
};
class Screen::State final : public ViewState<Screen> {
public:
    State() { ++screensAlive; }
    ~State() override { --screensAlive; }

private:
    View build(Context&) override { return view().view(view().act); }
};

struct Program {
    Screen screen;
    View build(Context& context) const { return context.watch(isSignedIn) ? View{screen} : View{Text{"Connexion"}}; }
};

// As a dialog of the platform does, while the session ends behind it.
void holdUpTheLoop(const Providers& providers) {
    QEventLoop dialog;
    // Runs as soon as the inner loop turns; the 30 ms until it quits leave time for the rebuild
    // that drops the Screen.
    QTimer::singleShot(0, &dialog, [&] { providers.set(isSignedIn, false); });
    QTimer::singleShot(30, &dialog, &QEventLoop::quit);
    dialog.exec();
}

View slab(const QString& text = "Imprimer") { return Box{.width = 200, .height = 100, .child = Text{text}}; }

}  // namespace

TEST(ScreenCode, StandsOnItsScreenUntilItReturns) {
    using Act = std::function<void()>;
    const auto drag = [](TestApp& app) { app.hold("Glisser"), app.drag({50, 0}), app.letGo(); };
    const struct {
        const char* name;
        std::function<View(Act)> view;
        std::function<void(TestApp&)> use;
    } cases[]{
        {"tap", [](Act act) { return Tap{.onTap = act, .child = slab()}; }, [](TestApp& app) { app.tap("Imprimer"); }},
        {"typing", [](Act act) { return Field{.spokenLabel = "Nom", .onChanged = [act](auto&) { act(); }}; },
         [](TestApp& app) { app.type("Nom", "a"); }},
        {"key",
         [](Act act) {
             return KeyWatch{[act](auto&) { return act(), false; }, Field{.spokenLabel = "Nom"}};
         },
         [](TestApp& app) { app.type("Nom", "a"); }},
        {"drag", [](Act act) { return Drag{.onStart = act, .child = Tap{.onTap = [] {}, .child = slab("Glisser")}}; },
         drag},
        {"timer",
         [](Act act) {
             // Static, so that it outlives the build that starts it.
             static Timer timer;
             timer = after(1ms, act);
             return slab();
         },
         [](TestApp&) {}},
    };
    for (const auto& [name, view, use] : cases) {
        SCOPED_TRACE(name);
        TestApp app{nullptr};
        int done = 0;
        app.show(Program{{view, [&] {
                              // Later calls return at once, so the loop is held up a single time
                              // and the count below need only reach 1.
                              if (done++) return;
                              holdUpTheLoop(app.providers());
                              app.resize({900, 700});  // builds at once otherwise
                              // The session has ended and the tree was built anew, yet the State
                              // whose code is running must still be there.
                              EXPECT_EQ(screensAlive, 1);
                          }}});
        use(app);
        EXPECT_TRUE(app.shows("Connexion"));
        EXPECT_GE(done, 1);
        EXPECT_EQ(screensAlive, 0);
    }
}

namespace {

// Being noreturn, it can end lambdas that promise a value, such as a QPainterPath, without a
// return.
[[noreturn]] void fail() { throw std::out_of_range{"no such row"}; }

}  // namespace

TEST(ScreenCode, EndsNothingElseWhenItFails) {
    // Static because a message handler is a plain function and can't capture; set to 0 apart, as a
    // repeated run would go on counting.
    static int faults;
    faults = 0;
    TestApp app{nullptr};
    const auto before = qInstallMessageHandler(
        [](QtMsgType, const QMessageLogContext&, const QString& text) { faults += text.contains("no such row"); });
    const Subscription listener = app.providers().listen(fail, isSignedIn);
    const Timer timer = after(1ms, fail);
    const View parts[]{
        Painted{.size = {20, 20}, .paint = [](auto&, auto&) { fail(); }},
        Layer{.clip = [](auto&) -> QPainterPath { fail(); }, .child = Text{"Découpé"}},
        Drag{.mayStart = [](QPointF) -> bool { fail(); }, .child = Tap{.onTap = [] {}, .child = Text{"Glisser"}}},
        Field{.spokenLabel = "Nom", .formatters = {[](auto&, auto) -> TextValue { fail(); }}},
        Scroll{.child = LazyColumn{.count = 1, .row = [](int) -> View { fail(); }}},
    };
    app.show(Column{.children = {std::begin(parts), std::end(parts)}});
    app.tap("Glisser");
    app.type("Nom", "Awa");
    app.providers().set(isSignedIn, false);
    EXPECT_EQ(app.valueOf("Nom"), "Awa");
    EXPECT_TRUE(app.waitUntil([&] { return !timer.isRunning(); }));
    app.picture();
    // Seven places throw: listener, timer, paint, clip, mayStart, formatter and row. Some may run
    // more than once, hence at least.
    EXPECT_GE(faults, 7);
    qInstallMessageHandler(before);
}
