/*
 * Answers the updates channel as the installers' side would and notes in calls what was asked
 * beyond the platform and the waiting versions. Its public fields are read afresh at each
 * question, so a test has to set them before the program asks.
 */
#pragma once

#include "engine/channels/channel_names.h"
#include "engine/channels/channels.h"

// A system on which the program installs its newer versions itself.
struct FakeInstallers {
    FakeInstallers() {
        answerChannel(updatesChannel, [this](const QString& method, const Json& arguments, const Reply& reply) {
            if (method == u"platform") return reply.success("windows");
            if (method == u"waiting") return reply.success(waiting);
            calls << method + ' ' + jsonText(jsonAt(arguments, "version"));
            if (method == u"fetch") return reply.success(canBeTrusted);
            if (method == u"start" && !canStart) return reply.failure(notPossible, "not the publisher's");
            // A start answers false while another window is held.
            reply.success(method == u"start" && !isAnotherWindowHeld);
        });
    }
    ~FakeInstallers() { answerChannel(updatesChannel, {}); }

    QStringList waiting;
    bool canBeTrusted = true, canStart = true, isAnotherWindowHeld = false;
    QStringList calls;  // "fetch 1.0.37"
};
