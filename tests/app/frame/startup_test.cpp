/*
 * Starts the program through runApplication with a fake window, key store and installers, and
 * checks in which order it touches them. The hook afterNextFrame tells the tests that the first
 * frame is due; in the installers' test it also tells whether the program was shown at all. Each
 * started program has its providers closed while its view and the fakes are still alive.
 */
#include "app/frame/startup.h"

#include <gmock/gmock.h>

#include "app/core/session.h"
#include "app/frame/app_root.h"
#include "app/frame/start_screen.h"
#include "engine/views/stage.h"
#include "tests/app/frame/fake_installers.h"
#include "tests/app/frame/fake_window.h"
#include "tests/support/surroundings.h"
#include "tests/support/test_app.h"

using namespace testing;

namespace {

void waitUntil(const std::function<bool()>& condition) {
    // Gives up after three seconds without a failure of its own, so the expectations that follow
    // have to notice it.
    for (const QDeadlineTimer limit{3000}; !condition() && !limit.hasExpired();) QCoreApplication::processEvents();
}

void tell(const QString& channel, const QString& event, const Json& arguments = Json::object()) {
    callChannel(channel, event, arguments, [](const Json&, const auto&) {});
    // Lets whatever the event has queued run before the test looks at the providers.
    QCoreApplication::processEvents();
}

}  // namespace

TEST(Startup, ReadsNothingBeforeItsFirstFrameIsSeen) {
    Surroundings around;
    around.storeInAdvance(around.newSession());
    FakeWindow window;
    // The window is already maximised, so the calls expected below undo this before the smallest
    // size is set and restore it before the window is shown.
    window.isMaximised = true;
    QWidget host;
    host.resize(1280, 720);
    std::optional<QStringList> readBefore;
    const std::unique_ptr<QWidget> view{runApplication({.window = &host, .afterNextFrame = [&] {
                                                            // Copies the calls made so far. Being optional, it
                                                            // also differs from an empty list if the hook was
                                                            // never run.
                                                            readBefore = around.keyStore.calls;
                                                            host.show();
                                                        }})};
    const Providers providers = static_cast<Stage&>(*view).providers();
    waitUntil([&] { return around.keyStore.calls.contains("read tolvi_session"); });
    EXPECT_EQ(readBefore, QStringList{});
    EXPECT_TRUE(providers.read(sessionProvider).session);
    EXPECT_EQ(window.calls, (QStringList{"prepare", "waitUntilReady", "setTitleBarStyle", "unmaximise",
                                         "setMinimumSize", "setTitle", "maximise", "show", "focus"}));

    tell(windowEventsChannel, "systemThemeChanged", {{"isDark", true}});
    EXPECT_TRUE(providers.read(isSystemDarkProvider));
    tell(keyStoreEventsChannel, "keptForThisRunOnly");
    EXPECT_TRUE(providers.read(isKeyStoreMissingProvider));
    providers.close();
}

TEST(Startup, AnInstallerThatWaitsRunsInsteadOfTheProgram) {
    // Versions are compared by number: 1.10.0 is newer than 1.9.0, though as text it would come
    // first. Of several that wait only the newest can be started, and the older ones are forgotten
    // before it. If it can't be started, as in the last case, the program opens after all.
    const struct {
        QStringList waiting;
        bool canStart;
        QStringList calls;
        bool isShown;
    } cases[]{{{}, true, {}, true},
              {{"1.0.36", "1.0.9"}, true, {"forget 1.0.9", "forget 1.0.36"}, true},
              {{"1.10.0", "1.9.0"}, true, {"forget 1.9.0", "start 1.10.0"}, false},
              {{"1.0.37"}, false, {"start 1.0.37"}, true}};
    for (const auto& [waiting, canStart, calls, isShown] : cases) {
        const Surroundings around;
        const FakeWindow window;
        FakeInstallers installers;
        installers.waiting = waiting;
        installers.canStart = canStart;
        QWidget host;
        bool wasShown = false;
        const std::unique_ptr<QWidget> view{
            runApplication({.window = &host, .afterNextFrame = [&] { wasShown = true; }})};
        // Waits for the number of calls only; their order and wording are compared afterwards.
        waitUntil([&] { return wasShown == isShown && installers.calls.size() == calls.size(); });
        EXPECT_EQ(installers.calls, calls);
        EXPECT_EQ(wasShown, isShown) << calls.join(", ").toStdString();
        static_cast<Stage&>(*view).providers().close();
    }
}

TEST(Startup, TheGreenOpensInADarkWindow) {
    ManualClock clock;
    TestApp app{StartScreen{}};
    // A point at the very edge, where the green arrives late.
    const auto corner = [&] { return app.picture().pixelColor(2, 2); };
    EXPECT_EQ(corner(), startScreenDark);
    clock.advance(600ms);
    EXPECT_TRUE(app.waitUntil([&] {
        // The clock goes on by one frame at each look, so the test needn't know the exact moment
        // at which the corner is fully green.
        clock.advance(16ms);
        return corner() == QColor{0x00, 0x88, 0x58};
    }));
}
