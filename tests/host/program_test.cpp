/*
 * Runs the program inside the test with a `TestPlatform` that notes its steps and an application
 * that is little more than an empty view. `runProgram` hands the application the hidden window and
 * a callback for its first frame, takes the view it returns and gives back the exit code. Most
 * tests go through `runWith`, which inspects the window once the event loop turns and then closes
 * it. Handlers set with `answerChannel` outlast a run, so tests that capture their own variables
 * in one clear it at the end.
 */
#include "host/program.h"

#include <gmock/gmock.h>
#include <QApplication>
#include <QTimer>
#include <QWidget>

#include "engine/channels/channel_names.h"
#include "engine/channels/channels.h"
#include "tests/host/test_platform.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Runs the program with an application that shows an empty view, and closes the window after `look`.
int runWith(TestPlatform& platform, const std::function<void(QWidget& window)>& look) {
    return runProgram(platform, [&](const ApplicationStart& start) {
        platform.steps.push_back("open application");
        // Runs after the view has been returned and the event loop has started. `start` is copied
        // because the reference may be gone by then, while `look` lives until `runWith` returns.
        QTimer::singleShot(0, start.window, [&look, start] {
            // The window stays hidden until its first frame is reported, so this must come before
            // `look`.
            start.afterNextFrame();
            look(*start.window);
            start.window->close();
        });
        return new QWidget;
    });
}

}  // namespace

TEST(Program, PreparesTheProcessThenOpensTheApplicationAndEndsWithItsWindow) {
    TestPlatform platform;
    EXPECT_EQ(runWith(platform, [](QWidget&) {}), 0);
    EXPECT_THAT(platform.steps, ElementsAre("attach console", "start windowing", "open application"));

    TestPlatform debugged;
    // With no parent console to attach to and a debugger present, the program opens a console of
    // its own, after trying to attach and before windowing starts.
    debugged.hasParentConsole = false;
    debugged.isUnderDebugger = true;
    runWith(debugged, [](QWidget&) {});
    EXPECT_THAT(debugged.steps, ElementsAre("attach console", "open console", "start windowing", "open application"));
}

TEST(Program, EndsWithOneWhenTheApplicationOpensNoView) {
    TestPlatform platform;
    EXPECT_EQ(runProgram(platform, [](const ApplicationStart&) { return nullptr; }), 1);
}

TEST(Program, EndsWhenTheApplicationClosesTheWindowBeforeAnyFrame) {
    TestPlatform platform;
    // The close comes while the application is still being opened, before there is a view or an
    // event loop, and must not be lost.
    const auto closeAtOnce = [](const ApplicationStart&) {
        callChannel(windowChannel, "close", {}, [](const Json&, const auto&) {});
        return new QWidget;
    };
    EXPECT_EQ(runProgram(platform, closeAtOnce), 0);
}

TEST(Program, ClosesOnceTheApplicationAgreesButEndsWithTheSystemsSession) {
    for (const bool isSessionOver : {false, true}) {
        int asked = 0;
        answerChannel(windowEventsChannel, [&asked](const QString& event, const Json&, const Reply& reply) {
            if (event == u"closeAsked") ++asked;
            // Refuses twice and agrees the third time, which is the close that `runWith` makes
            // after `look`. Other events are answered with true.
            reply.success(event != u"closeAsked" || asked > 2);
        });
        TestPlatform platform;
        const int result = runWith(platform, [&](QWidget& window) {
            window.close();
            window.close();
            EXPECT_TRUE(window.isVisible());
            EXPECT_EQ(asked, 2);
            if (isSessionOver) {
                // The close by `runWith` raises this only to -99, so the application still
                // refuses, and it must be the system's quit that ends the program.
                asked = -100;
                QCoreApplication::postEvent(qApp, new QEvent{QEvent::Quit});
            }
        });
        EXPECT_EQ(result, 0);
    }
    answerChannel(windowEventsChannel, {});
}

TEST(Program, GivesTheApplicationItsArgumentsAsTexts) {
    EXPECT_THAT(argumentTexts({"tolvi"}), IsEmpty());
    EXPECT_THAT(argumentTexts({}), IsEmpty());
    // The three bytes in the middle encode half of a surrogate pair, which is not valid UTF-8.
    const QByteArray halfASurrogate = "a\xED\xA0\x80z";
    // The first argument, the program's name, is dropped. One that is not valid UTF-8, such as the
    // lone \xC3, becomes an empty text as a whole and keeps its place, so the others do not move
    // up.
    EXPECT_THAT(argumentTexts({"tolvi", "/dettes", halfASurrogate, "Réglé \xF0\x9F\x93\xB1", "\xC3", ""}),
                ElementsAre("/dettes", "", "Réglé 📱", "", ""));
}

TEST(Program, PlacesTheHiddenWindowByTheMonitorsScale) {
    // The scale is the dpi divided by 96. At 120 it is 1.25, so 1280 by 720 becomes 1600 by 900,
    // and the offset of 10 becomes 12.5, cut to 12.
    const std::vector<std::pair<double, QRect>> cases{
        {96, {10, 10, 1280, 720}}, {120, {12, 12, 1600, 900}}, {144, {15, 15, 1920, 1080}}};
    for (const auto& [dpi, area] : cases) {
        TestPlatform platform;
        platform.dpi = dpi;
        runProgram(platform, [&](const ApplicationStart& start) -> QWidget* {
            EXPECT_EQ(start.window->geometry(), area) << dpi;
            EXPECT_EQ(start.window->windowTitle(), "Tolvi");
            EXPECT_FALSE(start.window->isVisible());
            // Without a view the run ends here, so the window can be checked before it is ever
            // shown.
            return nullptr;
        });
    }
}

TEST(Program, ShowsTheWindowMaximisedWithItsFirstFrameAndFillsItWithTheView) {
    TestPlatform platform;
    runWith(platform, [](QWidget& window) {
        EXPECT_TRUE(window.isVisible());
        EXPECT_TRUE(window.isMaximized());
        const auto* view = window.findChild<QWidget*>();
        EXPECT_EQ(view->geometry(), window.rect());
        window.showNormal();
        window.resize(1000, 700);
        // The view follows at once, with no turn of the event loop between the resize and this
        // check.
        EXPECT_EQ(view->geometry(), QRect(0, 0, 1000, 700));
    });
}

TEST(Program, TellsTheApplicationOfTheSystemsThemeAndOfTheWindowsState) {
    std::vector<std::string> told;
    answerChannel(windowEventsChannel, [&](const QString& event, const Json& arguments, const Reply&) {
        told.push_back(event.toStdString() + writeJson(arguments).toStdString());
    });
    TestPlatform platform;
    runWith(platform, [&](QWidget& window) {
        const auto isDark = [] {
            Json answer;
            // The answer is read as soon as the call returns, so this method has to answer at once
            // and not later.
            callChannel(windowChannel, "isSystemDark", {}, [&](const Json& value, const auto&) { answer = value; });
            return answer;
        };
        // Until the platform tells of a theme the answer is null, which is not the same as a light
        // one.
        EXPECT_EQ(isDark(), nullptr);
        // Drops what was told while the window opened, so that the theme's event stands alone.
        told.clear();
        platform.themeChanged(true);
        EXPECT_THAT(told, ElementsAre(R"(systemThemeChanged{"isDark":true})"));
        EXPECT_EQ(isDark(), true);

        window.showFullScreen();
        EXPECT_THAT(told.back(), testing::HasSubstr(R"("isFullScreen":true)"));
    });
    answerChannel(windowEventsChannel, {});
}
