#include "host/session_end.h"

#include <windows.h>

#include <gtest/gtest.h>

#include "engine/channels/channel_names.h"
#include "host/main_window.h"
#include "tests/host/test_platform.h"

TEST(SessionEnd, IsHeldUpWhileSomethingIsUnfinished) {
    TestPlatform platform;
    MainWindow window{platform};
    holdSessionEnd(window);
    const auto own = reinterpret_cast<HWND>(window.winId());
    for (const bool isHeld : {true, false}) {
        answerChannel(windowEventsChannel, [isHeld](const QString& question, const Json&, const Reply& reply) {
            reply.success(question == u"isHeld" && isHeld);
        });
        EXPECT_EQ(isAnyWindowHeld(), isHeld);
        EXPECT_EQ(SendMessageW(own, WM_QUERYENDSESSION, 0, 0), !isHeld);
        SendMessageW(own, WM_ENDSESSION, FALSE, 0);
    }
    answerChannel(windowEventsChannel, {});
}
