#pragma once

#include <gmock/gmock.h>
#include <QTest>

#include "engine/channels/channel_names.h"
#include "host/main_window.h"
#include "host/plugins/plugins.h"
#include "tests/host/test_platform.h"

// The window's plugins, asked as the application does.
struct PluginsTest : testing::Test {
    static void SetUpTestSuite() {  // never the developer's own key store, nor a printer
        qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
        qputenv("CUPS_SERVER", "/nowhere");
    }

    TestPlatform platform;
    MainWindow window{platform};
    Plugins plugins{window, platform};
    std::vector<std::string> told;

    void listenTo(const QString& events) {
        answerChannel(events, [this](const QString& event, const Json& arguments, const Reply& reply) {
            told.push_back(event.toStdString() + (arguments.empty() ? "" : writeJson(arguments).toStdString()));
            reply.success();
        });
    }

    // The answer, or the failure's code. `meanwhile` plays the user at the dialog that the call opened.
    Json ask(const QString& channel, const QString& method, const Json& arguments = Json::object(),
             const std::function<void()>& meanwhile = {}) {
        std::optional<Json> answer;
        callChannel(channel, method, arguments, [&](Json value, const std::optional<ChannelFailure>& failure) {
            answer = failure ? Json(failure->code) : std::move(value);
        });
        if (meanwhile) meanwhile();
        EXPECT_TRUE(QTest::qWaitFor([&] { return answer.has_value(); }, 20'000)) << method.toStdString();
        return answer.value_or("no answer");
    }
};
