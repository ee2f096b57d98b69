/*
 * Sends the window Windows' question whether the session may end, and expects the answer that the
 * channel gives about unfinished work: held means no.
 */
#include "host/session_end.h"

#include <windows.h>

#include <gtest/gtest.h>
#include <QAbstractEventDispatcher>

#include "engine/channels/channel_names.h"
#include "host/main_window.h"
#include "tests/host/test_platform.h"

TEST(SessionEnd, IsRefusedWhileSomethingIsUnfinished) {
    TestPlatform platform;
    MainWindow window{platform};
    holdSessionEnd(window);
    for (const bool isHeld : {true, false}) {
        answerChannel(windowEventsChannel, [isHeld](const QString& question, const Json&, const Reply& reply) {
            reply.success(question == u"isHeld" && isHeld);
        });
        MSG question{};
        question.message = WM_QUERYENDSESSION;
        // Starts as a yes, so a refusal shows only if the filter really writes it.
        qintptr mayEnd = TRUE;
        QAbstractEventDispatcher::instance()->filterNativeEvent("windows_generic_MSG", &question, &mayEnd);
        EXPECT_EQ(mayEnd, !isHeld);
    }
    // Takes the last answer away, so that none stays behind for other tests.
    answerChannel(windowEventsChannel, {});
}
