/*
 * Answers the recording and playing channels in place of the platform, so that code using sound
 * can be tested without any. Calls from the program change the public fields, which tests read or
 * set beforehand to provoke refusals; speak, unplugMicrophone and playOn send events the other
 * way.
 */
#pragma once

#include "engine/channels/channel_names.h"
#include "engine/clock.h"

// A microphone and a loudspeaker, as the platform answers for them.
class FakeSound {
public:
    FakeSound() {
        answerChannel(recordingChannel, [this](const QString& method, const Json& arguments, const Reply& reply) {
            // Keeps the reply unanswered, as while the system's question is open; the test answers
            // it later through asked.
            if (method == u"hasPermission" && isAsking) return asked.push_back(reply);
            if (method == u"hasPermission") return reply.success(isAllowed);
            if (method == u"start" && !hasMicrophone) return reply.failure(notAvailable, "there is no microphone");
            // Has to come before the recorder is cleared, because the level event carries its
            // name. When paused, nothing is sent.
            if (method == u"stop") speak(100ms);  // what was heard since
            recorder = method == u"stop" || method == u"cancel" ? QString{} : jsonText(arguments["recorder"]);
            isPaused = method == u"pause";
            reply.success(method == u"stop" ? Json(heard) : Json());
        });
        answerChannel(playingChannel, [this](const QString& method, const Json& arguments, const Reply& reply) {
            const QString asked = jsonText(arguments["player"]);
            if (method == u"open") {
                file = arguments["file"].get<QByteArray>();
                // A refused file leaves the player that was open before in place.
                if (file.isEmpty() || file.startsWith('<')) return reply.failure(notPossible, "no sound");
                player = asked;
            } else if (method == u"close") {
                // Closing a player that is no longer the open one changes nothing, so a late close
                // can't stop its successor.
                if (player == asked) player.clear(), isPlaying = false;
            } else if (method == u"play") {
                if (!hasLoudspeaker) return reply.failure(notAvailable, "there is no loudspeaker");
                isPlaying = true;
                tellPlayer();
            } else if (method == u"seek") {
                position = Millis{arguments["position"].get<qint64>()};
                // While nothing plays, a seek moves the position without an event.
                if (isPlaying) tellPlayer();
            } else {
                speed = arguments["speed"].get<double>();
            }
            reply.success(method == u"open" ? Json(duration.count()) : Json());
        });
    }
    ~FakeSound() {
        // The handlers hold this object's address, so they must not outlive it.
        answerChannel(recordingChannel, {});
        answerChannel(playingChannel, {});
    }

    // Somebody speaks into the microphone.
    void speak(Millis time) const {
        // One event per 100 ms begun: 250 ms give three.
        for (Millis spoken{0}; spoken < time && !isPaused; spoken += 100ms)
            tell(recordingEventsChannel, "levelChanged", {{"recorder", recorder}, {"decibels", -20}});
    }
    void unplugMicrophone() const { tell(recordingEventsChannel, "paused", {{"recorder", recorder}}); }
    // What plays goes on.
    void playOn(Millis time) {
        // Stops at the end: from 11 s, another 5 s lead to 12 s, which is then told as finished
        // and no longer playing, though isPlaying stays set.
        position = std::min(position + time, duration);
        tellPlayer();
    }

    bool isAllowed = true, hasMicrophone = true, hasLoudspeaker = true;
    bool isAsking = false;     // the system asks the user, who hasn't answered yet
    std::vector<Reply> asked;  // for that
    QString recorder;          // empty when nobody is heard
    bool isPaused = false;
    QByteArray heard = "ftypM4A";

    static constexpr Millis duration = 12s;
    QString player;  // empty when nothing is open
    QByteArray file;
    bool isPlaying = false;
    Millis position{0};
    double speed = 1;

private:
    static void tell(const char* channel, const char* event, const Json& arguments) {
        callChannel(channel, event, arguments, [](const Json&, const auto&) {});
    }
    void tellPlayer() const {
        const bool isFinished = position == duration;
        tell(playingEventsChannel, "changed",
             {{"player", player},
              {"isPlaying", isPlaying && !isFinished},
              {"isFinished", isFinished},
              {"position", position.count()}});
    }
};
