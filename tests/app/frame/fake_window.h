#pragma once

#include "engine/channels/channel_names.h"
#include "engine/channels/channels.h"

// A window that is asked for its state, as the system's would be.
struct FakeWindow {
    FakeWindow() {
        answerChannel(windowChannel, [this](const QString& method, const Json&, const Reply& reply) {
            if (method.startsWith(u"is")) return reply.success(method == u"isMaximised" && isMaximised);
            if (method == u"maximise" || method == u"unmaximise") isMaximised = method == u"maximise";
            calls << method;
            reply.success();
        });
    }
    ~FakeWindow() { answerChannel(windowChannel, {}); }

    bool isMaximised = false;
    QStringList calls;
};
