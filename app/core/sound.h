#pragma once

#include <deque>

#include "engine/providers.h"

// The microphone and the loudspeaker. What is recorded or played stays in memory: no file of it is ever written.

// --- recording

struct MicrophoneFailure : std::runtime_error {
    enum Reason { Refused, Missing, Other };
    explicit MicrophoneFailure(Reason reason);

    Reason reason;
    QString message;  // for the user
};

enum class SoundKind {
    Note,     // AAC in an MPEG-4 file, for others to hear
    Samples,  // 16 bits, 16 000 a second, for a computer to understand
};

// One recording. It is thrown away with its recorder, unless it was finished.
class Recorder {
public:
    Recorder(SoundKind kind, std::function<void()> onHeard);
    ~Recorder();
    Recorder(const Recorder&) = delete;

    Task<void> start() const;  // fails with MicrophoneFailure
    Task<void> pause() const;
    Task<void> resume() const;
    Task<QByteArray> finish() const;

    bool isInterrupted() const { return isInterrupted_; }         // the microphone was unplugged
    Millis length() const { return length_; }                     // of what was heard, without the pauses
    const std::deque<double>& levels() const { return levels_; }  // of the last tenths of a second, from 0 to 1

private:
    void addLevel(double level);

    const QString name_;
    const SoundKind kind_;
    bool isInterrupted_ = false;
    Millis length_{0};
    std::deque<double> levels_;
    Subscription hearing_;
};

// --- playing. One sound plays at a time: another one pauses it. Each has a name, such as its address, and goes on
// where it stood.

enum class SoundFailure { None, Unreadable, NoLoudspeaker };

struct Sound {
    std::optional<Millis> duration = {};  // known once it was opened
    Millis position{0};
    double speed = 1;
    bool isLoading = false, isPlaying = false;
    SoundFailure failure = SoundFailure::None;
    bool operator==(const Sound&) const = default;
};
Sound soundCalled(const Context& context, const QString& name);

// Fetches a sound. It is called once for each.
using SoundSource = std::function<Task<QByteArray>()>;
Task<void> playSound(Providers providers, QString name, SoundSource fetch);
void stopSounds(const Providers& providers);     // whichever plays, or is about to
void silenceSounds(const Providers& providers);  // the same, and it begins anew next time
void moveSound(const Providers& providers, const QString& name, Millis position);
void setSoundSpeed(const Providers& providers, const QString& name, double speed);
