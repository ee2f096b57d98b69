#include <soundtouch/SoundTouch.h>
#include <algorithm>
#include <map>
#include <QAudioSink>
#include <QMediaDevices>
#include <QTimer>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/sound/sound.h"
#include "host/plugins/sound/sound_files.h"

namespace {

constexpr int sampleRate = 24'000;  // speech needs no more
constexpr int samplesPerMillisecond = sampleRate / 1000;

// A sound file, held in memory and read by the loudspeaker. Another speed keeps the pitch of the voice.
class Player : public QIODevice {
public:
    explicit Player(QString name) : name_{std::move(name)} {
        QIODevice::open(ReadOnly | Unbuffered);
        stretch_.setSampleRate(sampleRate);
        stretch_.setChannels(1);
        ticks_.setInterval(100);
        ticks_.callOnTimeout([this] { tell(); });
    }
    ~Player() override { stop(); }

    void load(QByteArray samples) { samples_ = std::move(samples); }

    void play() {
        if (sink_) return;
        const QAudioDevice loudspeaker = QMediaDevices::defaultAudioOutput();
        if (loudspeaker.isNull()) throw std::runtime_error{"there is no loudspeaker"};
        sink_ = std::make_unique<QAudioSink>(loudspeaker, samplesOf(sampleRate, 1));
        sink_->setBufferSize(sink_->format().bytesForDuration(100'000));
        connect(
            sink_.get(), &QAudioSink::stateChanged, this,
            [this](QAudio::State state) {
                if (state == QAudio::IdleState && next_ == length()) finish();
            },
            Qt::QueuedConnection);
        sink_->start(this);
        ticks_.start();
        tell();
    }

    void pause() {
        stop();
        tell();
    }

    void moveTo(qint64 milliseconds) {
        const bool wasPlaying = sink_ != nullptr;
        stop();
        next_ = std::clamp<qint64>(milliseconds * samplesPerMillisecond, 0, length());
        if (wasPlaying)
            play();
        else
            tell();
    }

    void setSpeed(double speed) {
        speed_ = speed;
        stretch_.setTempo(speed);
    }

protected:
    qint64 readData(char* data, qint64 bytes) override {
        auto* out = reinterpret_cast<qint16*>(data);
        const auto wanted = static_cast<uint>(bytes / 2);
        while (stretch_.numSamples() < wanted && next_ < length()) stretchMore();
        std::vector<float> stretched(wanted);
        const uint count = stretch_.receiveSamples(stretched.data(), wanted);
        std::transform(stretched.begin(), stretched.begin() + count, out,
                       [](float sample) { return qint16(std::clamp(sample, -1.0F, 1.0F) * 32767); });
        return count * 2;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    qint64 length() const { return samples_.size() / 2; }

    void stretchMore() {
        const auto* from = reinterpret_cast<const qint16*>(samples_.constData()) + next_;
        std::vector<float> part(std::min<qint64>(2048, length() - next_));
        std::transform(from, from + part.size(), part.begin(), [](qint16 sample) { return sample / 32768.0F; });
        stretch_.putSamples(part.data(), part.size());
        next_ += part.size();
        if (next_ == length()) stretch_.flush();
    }

    // The sample that is heard now: behind `next_` by what waits in the stretcher and in the loudspeaker.
    qint64 heard() const {
        if (!sink_) return next_;
        const double ready = stretch_.numSamples() + (sink_->bufferSize() - sink_->bytesFree()) / 2.0;
        return std::clamp<qint64>(next_ - stretch_.numUnprocessedSamples() - ready * speed_, 0, length());
    }

    void finish() {
        stop();
        next_ = length();
        tell();
    }

    void stop() {
        next_ = heard();
        ticks_.stop();
        sink_.reset();
        stretch_.clear();
    }

    void tell() {
        tellApplication(playingEventsChannel, "changed",
                        {{"player", name_},
                         {"isPlaying", sink_ != nullptr},
                         {"isFinished", !sink_ && next_ == length()},
                         {"position", heard() / samplesPerMillisecond}});
    }

    QString name_;
    QByteArray samples_;
    qint64 next_ = 0;
    double speed_ = 1;
    soundtouch::SoundTouch stretch_;
    std::unique_ptr<QAudioSink> sink_;
    QTimer ticks_;
};

}  // namespace

void answerPlaying() {
    const auto all = std::make_shared<std::map<QString, Player>>();
    const auto nameIn = [](const Json& arguments) { return arguments.at("player").get<QString>(); };
    const auto of = [=](const Json& arguments) -> Player& { return all->at(nameIn(arguments)); };
    const auto open = [=](const Json& arguments, const Reply& reply) {
        const auto name = nameIn(arguments), path = arguments.at("path").get<QString>();
        all->erase(name);
        all->try_emplace(name, name);
        const auto samples = std::make_shared<QByteArray>();
        const Reply loaded{[=](Json duration, std::optional<ChannelFailure> failure) {
            const auto player = all->find(name);  // it may have been closed meanwhile
            if (player != all->end()) player->second.load(*samples);
            reply(std::move(duration), std::move(failure));
        }};
        answerOffLoop(loaded, [=] {
            *samples = readSound(path, sampleRate);
            return samples->size() / 2 / samplesPerMillisecond;
        });
    };
    answerMethods(
        playingChannel,
        {{"open", open},
         {"play", [=](const Json& arguments) { of(arguments).play(); }},
         {"pause", [=](const Json& arguments) { of(arguments).pause(); }},
         {"seek", [=](const Json& arguments) { of(arguments).moveTo(arguments.at("position").get<qint64>()); }},
         {"setSpeed", [=](const Json& arguments) { of(arguments).setSpeed(arguments.at("speed").get<double>()); }},
         {"close", [=](const Json& arguments) { all->erase(nameIn(arguments)); }}});
}
