/*
 * Records from the microphone and plays sounds by exchanging JSON messages with the platform over
 * named channels. Recorders and players get their names from one counter, and events come back
 * through one table of listeners, looked up by that name. A recording's state lives in its
 * Recorder. What is known of the sounds lives in a provider, while the files and the current
 * player's name are in a shared loudspeaker. That name is also the claim to be heard: after a
 * wait, playing goes on only if it is still the same.
 */
#include "app/core/sound.h"

#include "app/core/api_client.h"
#include "engine/channels/channel_names.h"

namespace {

// --- what the platform tells, by the name of the recorder or player

using Hear = std::function<void(const Json& told)>;

std::map<QString, Hear>& listeners() {
    static std::map<QString, Hear> all;
    return all;
}

void dispatch(const QString& name, const Json& told) {
    const auto listener = listeners().find(name);
    // The function is copied before it is called, since it may end its own subscription: when a
    // sound is finished, hearPlayer() stops the loudspeaker, which erases this entry. Without the
    // copy, the names it captured would be gone while still in use. Events for an unknown name are
    // dropped.
    if (listener != listeners().end()) callSafely(std::function{listener->second}, told);
}

Subscription listenTo(const char* channel, const char* who, const QString& name, Hear hear) {
    answerChannel(channel, [who](const QString&, const Json& told, const Reply& reply) {
        dispatch(jsonText(jsonAt(told, who)), told);
        reply.success();
    });
    listeners()[name] = std::move(hear);
    return Subscription{[name] { listeners().erase(name); }};
}

QString newName() {
    static int last = 0;
    return QString::number(++last);
}

void send(const char* channel, const char* method, const Json& arguments) {
    callChannel(channel, method, arguments, [](const Json&, const auto&) {});
}

// --- recording

QString messageOf(MicrophoneFailure::Reason reason) {
    switch (reason) {
        case MicrophoneFailure::Refused:
            return "Tolvi n’a pas accès au micro. Autorisez-le dans les réglages de l’ordinateur.";
        case MicrophoneFailure::Missing: return "Cet ordinateur n’a pas de micro. Branchez-en un, puis réessayez.";
        case MicrophoneFailure::Other: break;
    }
    return "Le micro n’a pas pu démarrer. Réessayez.";
}

// The range from -45 to 0 decibels becomes 0 to 1, and what lies outside is cut off: -9 gives 36 /
// 45 = 0.8, -60 gives 0.
double levelOf(double decibels) { return std::clamp((decibels + 45) / 45, 0.0, 1.0); }

Json settingsOf(const QString& recorder, SoundKind kind) {
    if (kind == SoundKind::Samples) return {{"recorder", recorder}, {"sampleRate", 16'000}, {"channels", 1}};
    return {{"recorder", recorder}, {"sampleRate", 24'000}, {"channels", 1}, {"bitRate", 32'000}};
}

// The name is taken by value, since the recorder may be destroyed before the platform has
// answered. Its listener is gone then, and nothing is started that nobody would cancel.
Task<void> startRecording(QString recorder, SoundKind kind) {
    std::optional<MicrophoneFailure::Reason> failure;
    try {
        const Json isAllowed = co_await askPlatform(recordingChannel, "hasPermission");
        if (isAllowed != true)
            failure = MicrophoneFailure::Refused;
        else if (listeners().contains(recorder))  // or it was given up meanwhile
            co_await askPlatform(recordingChannel, "start", settingsOf(recorder, kind));
    } catch (const ChannelFailure& told) {
        failure = told.code == notAvailable ? MicrophoneFailure::Missing : MicrophoneFailure::Other;
    }
    if (failure) throw MicrophoneFailure{*failure};
}

Task<void> askRecorder(QString recorder, QString method) {
    co_await askPlatform(recordingChannel, method, {{"recorder", recorder}});
}

Task<QByteArray> finishRecording(QString recorder) {
    const Json file = co_await askPlatform(recordingChannel, "stop", {{"recorder", recorder}});
    co_return file.is_binary() ? file.get<QByteArray>() : QByteArray{};
}

}  // namespace

MicrophoneFailure::MicrophoneFailure(Reason reason)
    : std::runtime_error{messageOf(reason).toStdString()}, reason{reason}, message{messageOf(reason)} {}

Recorder::Recorder(SoundKind kind, std::function<void()> onHeard) : name_{newName()}, kind_{kind} {
    // The listener holds this, so it must not outlive the recorder: hearing_ is the last member
    // and is therefore destroyed first, before the levels that the listener writes to.
    hearing_ = listenTo(recordingEventsChannel, "recorder", name_, [this, onHeard](const Json& told) {
        const Json& decibels = jsonAt(told, "decibels");
        isInterrupted_ = decibels.is_null();
        if (!isInterrupted_) addLevel(levelOf(decibels.get<double>()));
        onHeard();
    });
}
void Recorder::addLevel(double level) {
    constexpr size_t mostLevels = 60;
    // Each level stands for a tenth of a second. After 75 of them the length is 7.5 s, while the
    // levels are the last 60, thus 6 s.
    length_ += 100ms;
    levels_.push_back(level);
    if (levels_.size() > mostLevels) levels_.pop_front();
}
Recorder::~Recorder() { send(recordingChannel, "cancel", {{"recorder", name_}}); }

Task<void> Recorder::start() const { return startRecording(name_, kind_); }
Task<void> Recorder::pause() const { return askRecorder(name_, "pause"); }
Task<void> Recorder::resume() const { return askRecorder(name_, "resume"); }
Task<QByteArray> Recorder::finish() const { return finishRecording(name_); }

// --- playing

namespace {

// The platform has a player for as long as a sound is heard. The files stay for the next time, until the session ends.
struct Loudspeaker {
    std::map<QString, QByteArray> files;
    QString sound, player;  // what plays, or will as soon as it is there
    Subscription hearing;

    // Clearing the player's name makes play() give up at its next check and hearPlayer() ignore
    // late events. The sound's name stays, because stopSounds() and silenceSounds() still need it
    // afterwards.
    void stop() {
        if (!player.isEmpty()) send(playingChannel, "close", {{"player", player}});
        hearing = {};
        player.clear();
    }
    ~Loudspeaker() { stop(); }
};
const Provider<std::shared_ptr<Loudspeaker>> loudspeakerProvider{[](Ref& ref) {
    // Another client brings another loudspeaker without files, and the sounds below are emptied
    // with it. A play() under way keeps the former one alive until it ends.
    ref.watch(apiClientProvider);
    return std::make_shared<Loudspeaker>();
}};

using Sounds = std::map<QString, Sound>;
const Provider<Sounds> soundsProvider{[](Ref& ref) {
    ref.watch(loudspeakerProvider);
    return Sounds{};
}};

void updateSound(const Providers& providers, const QString& name, const std::function<void(Sound& sound)>& change) {
    Sounds sounds = providers.read(soundsProvider);
    // An unknown name gets a new Sound here, at position 0 and speed 1.
    change(sounds[name]);
    providers.set(soundsProvider, std::move(sounds));
}

void hearPlayer(const Providers& providers, const QString& player, const QString& name, const Json& told) {
    if (providers.read(loudspeakerProvider)->player != player) return;
    const bool isFinished = jsonAt(told, "isFinished") == true;
    updateSound(providers, name, [&](Sound& sound) {
        // The duration is known here, since play() listens only once openPlayer() has set it. A
        // finished sound is put at its very end, by which openPlayer() sees that it must begin
        // anew: at 8000 of 8000 ms it goes back to 0, at 3000 it stays there.
        sound.position = isFinished ? *sound.duration : Millis{jsonAt(told, "position").get<qint64>()};
        sound.isPlaying = jsonAt(told, "isPlaying") == true;
    });
    if (isFinished) providers.read(loudspeakerProvider)->stop();
}

Task<void> askPlayer(QString player, QString method, Json arguments = Json::object()) {
    arguments["player"] = player;
    co_await askPlatform(playingChannel, method, arguments);
}

Task<void> openPlayer(Providers providers, QString player, QString name, QByteArray file) {
    const Json duration = co_await askPlatform(playingChannel, "open", {{"player", player}, {"file", file}});
    updateSound(providers, name, [&](Sound& sound) {
        sound.duration = Millis{duration.get<qint64>()};
        if (sound.position >= *sound.duration) sound.position = 0ms;  // it was heard whole
    });
}

Task<void> play(Providers providers, QString player, QString name, SoundSource fetch) {
    const auto speaker = providers.read(loudspeakerProvider);
    const auto isWanted = [&] { return providers.read(loudspeakerProvider)->player == player; };
    if (!speaker->files.contains(name)) {
        QByteArray file = co_await fetch();
        speaker->files[name] = std::move(file);
    }
    if (isWanted()) co_await openPlayer(providers, player, name, speaker->files[name]);
    if (!isWanted()) co_return;
    speaker->hearing = listenTo(playingEventsChannel, "player", player,
                                [=](const Json& told) { hearPlayer(providers, player, name, told); });
    // Read only now, so that a position or speed chosen while the sound was loading counts. Both
    // are sent before playing begins.
    const Sound sound = providers.read(soundsProvider).at(name);
    co_await askPlayer(player, "setSpeed", {{"speed", sound.speed}});
    co_await askPlayer(player, "seek", {{"position", sound.position.count()}});
    co_await askPlayer(player, "play");
}

}  // namespace

Sound soundCalled(const Context& context, const QString& name) {
    const Sounds& all = context.watch(soundsProvider);
    const auto known = all.find(name);
    return known == all.end() ? Sound{} : known->second;
}

Task<void> playSound(Providers providers, QString name, SoundSource fetch) {
    stopSounds(providers);
    const QString player = newName();
    const auto speaker = providers.read(loudspeakerProvider);
    // The loudspeaker is claimed before anything is awaited. If sound B is asked for while A is
    // still being fetched, B's player replaces A's, and A ends without being heard.
    speaker->sound = name;
    speaker->player = player;
    updateSound(providers, name, [](Sound& sound) { sound.isLoading = true, sound.failure = SoundFailure::None; });
    SoundFailure failure = SoundFailure::None;
    try {
        co_await play(providers, player, name, std::move(fetch));
    } catch (const ChannelFailure& told) {
        failure = told.code == notAvailable ? SoundFailure::NoLoudspeaker : SoundFailure::Unreadable;
    } catch (const std::exception&) {
        failure = SoundFailure::Unreadable;
    }
    if (providers.read(loudspeakerProvider) != speaker) co_return;  // another session's
    // A file that can't be played is fetched anew next time. Where just the loudspeaker is
    // missing, the file is kept.
    if (failure == SoundFailure::Unreadable) speaker->files.erase(name);
    const bool isWanted = speaker->player == player;
    if (isWanted && failure != SoundFailure::None) speaker->stop();
    updateSound(providers, name, [&](Sound& sound) { sound.isLoading = false, sound.failure = failure; });
}

void stopSounds(const Providers& providers) {
    const auto speaker = providers.read(loudspeakerProvider);
    if (speaker->player.isEmpty()) return;
    speaker->stop();
    updateSound(providers, speaker->sound, [](Sound& sound) { sound.isPlaying = false; });
}

static void tellPlayer(const Providers& providers, const QString& name, const char* method, Json arguments) {
    const auto speaker = providers.read(loudspeakerProvider);
    // For a sound that isn't at the loudspeaker, the new value just stays in its Sound, from which
    // play() sends it later.
    if (speaker->sound != name || speaker->player.isEmpty()) return;
    arguments["player"] = speaker->player;
    send(playingChannel, method, arguments);
}

void moveSound(const Providers& providers, const QString& name, Millis position) {
    updateSound(providers, name, [&](Sound& sound) { sound.position = std::max(position, 0ms); });
    tellPlayer(providers, name, "seek", {{"position", std::max(position, 0ms).count()}});
}

void silenceSounds(const Providers& providers) {
    const auto speaker = providers.read(loudspeakerProvider);
    // Remembered first, since stopSounds() clears the player. moveSound() then has no player to
    // tell and just puts the position back.
    const bool isHeard = !speaker->player.isEmpty();
    stopSounds(providers);
    if (isHeard) moveSound(providers, speaker->sound, 0ms);
}

void setSoundSpeed(const Providers& providers, const QString& name, double speed) {
    updateSound(providers, name, [&](Sound& sound) { sound.speed = speed; });
    tellPlayer(providers, name, "setSpeed", {{"speed", speed}});
}
