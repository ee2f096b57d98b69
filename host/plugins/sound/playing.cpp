#include <soundtouch/SoundTouch.h>
#include <algorithm>
#include <map>
#include <QAudioSink>
#include <QMediaDevices>
#include <QTimer>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/sound/devices.h"
#include "host/plugins/sound/resampler.h"
#include "host/plugins/sound/sound.h"
#include "host/plugins/sound/sound_files.h"

namespace {

constexpr int sampleRate = 24'000;  // speech needs no more
constexpr int samplesPerMillisecond = sampleRate / 1000;
constexpr SampleKind stretched{AV_CHANNEL_LAYOUT_MONO, AV_SAMPLE_FMT_FLT, sampleRate};

// A sound file, held in memory and read by the loudspeaker. Another speed keeps the pitch of the voice.
class Player : public QIODevice {
public:
    explicit Player(QString name) : name_{std::move(name)} {
        QIODevice::open(ReadOnly | Unbuffered);
        stretch_.setSampleRate(sampleRate);
        stretch_.setChannels(1);
        ticks_.setInterval(100);
        ticks_.callOnTimeout([this] { reportState(); });
    }
    ~Player() override { stop(); }

    void load(QByteArray samples) { samples_ = std::move(samples); }

    void play() {
        if (sink_) return;
        const QAudioDevice loudspeaker = QMediaDevices::defaultAudioOutput();
        if (loudspeaker.isNull()) throw ChannelFailure{notAvailable, "there is no loudspeaker"};
        const QAudioFormat format = formatOf(loudspeaker);
        resampler_.emplace(stretched, kindOf(format));
        sink_.reset(new QAudioSink{loudspeaker, format});
        sink_->setBufferSize(sink_->format().bytesForDuration(300'000));
        connect(
            sink_.get(), &QAudioSink::stateChanged, this, [this] { followSink(); }, Qt::QueuedConnection);
        sink_->start(this);
        if (sink_->state() == QAudio::StoppedState) {
            sink_.reset();
            throw ChannelFailure{notAvailable, "the loudspeaker can't be opened"};
        }
        ticks_.start();
        reportState();
    }

    void pause() {
        stop();
        reportState();
    }

    void moveTo(qint64 milliseconds) {
        const bool wasPlaying = sink_ != nullptr;
        stop();
        next_ = std::clamp<qint64>(milliseconds * samplesPerMillisecond, 0, length());
        if (wasPlaying)
            play();
        else
            reportState();
    }

    void setSpeed(double speed) {
        speed_ = speed;
        stretch_.setTempo(speed);
    }

    bool isSequential() const override { return true; }
    qint64 bytesAvailable() const override { return isRead() ? 0 : std::numeric_limits<int>::max(); }

protected:
    qint64 readData(char* data, qint64 bytes) override {
        while (ready_.size() < bytes && next_ < length()) prepareMore();
        const qint64 count = std::min<qint64>(bytes, ready_.size());
        std::copy_n(ready_.constData(), count, data);
        ready_.remove(0, count);
        return count;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    qint64 length() const { return samples_.size() / 2; }
    bool isRead() const { return next_ == length() && ready_.isEmpty(); }

    void prepareMore() {
        const auto* from = reinterpret_cast<const qint16*>(samples_.constData()) + next_;
        std::vector<float> part(std::min<qint64>(2048, length() - next_));
        std::transform(from, from + part.size(), part.begin(), [](qint16 sample) { return sample / 32768.0F; });
        stretch_.putSamples(part.data(), part.size());
        next_ += part.size();
        if (next_ == length()) stretch_.flush();
        part.resize(stretch_.numSamples());
        stretch_.receiveSamples(part.data(), part.size());
        const auto* stretched = reinterpret_cast<const uint8_t*>(part.data());
        ready_ += resampler_->convert(&stretched, int(part.size()));
        if (next_ == length()) ready_ += resampler_->rest();
    }

    // The sample that is heard now. `next_` is ahead of it by the samples that still wait in the stretcher, in `ready_`
    // and in the loudspeaker.
    qint64 heard() const {
        if (!sink_) return next_;
        const qint64 bytes = ready_.size() + sink_->bufferSize() - sink_->bytesFree();
        const double ready = sink_->format().durationForBytes(int(bytes)) / 1000.0 * samplesPerMillisecond;
        return std::clamp<qint64>(next_ - stretch_.numUnprocessedSamples() - ready * speed_, 0, length());
    }

    void followSink() {
        if (!sink_) return;
        if (sink_->state() == QAudio::StoppedState) return pause();  // the loudspeaker was unplugged
        if (sink_->state() == QAudio::IdleState && isRead()) finish();
    }

    void finish() {
        stop();
        next_ = length();
        reportState();
    }

    void stop() {
        next_ = heard();
        ticks_.stop();
        if (sink_) sink_->stop();
        sink_.reset();
        stretch_.clear();
        ready_.clear();
    }

    void reportState() {  // whoever hears it may close the player
        tellApplication(playingEventsChannel, "changed",
                        {{"player", name_},
                         {"isPlaying", sink_ != nullptr},
                         {"isFinished", !sink_ && next_ == length()},
                         {"position", heard() / samplesPerMillisecond}});
    }

    QString name_;
    QByteArray samples_, ready_;  // the first as they were read, the second as the loudspeaker takes them
    qint64 next_ = 0;
    double speed_ = 1;
    soundtouch::SoundTouch stretch_;
    std::optional<Resampler> resampler_;
    Device<QAudioSink> sink_;
    QTimer ticks_;
};

}  // namespace

void answerPlaying() {
    const auto all = std::make_shared<std::map<QString, Player>>();
    const auto nameIn = [](const Json& arguments) { return arguments.at("player").get<QString>(); };
    const auto of = [=](const Json& arguments) -> Player& { return all->at(nameIn(arguments)); };
    const auto open = [=](const Json& arguments, const Reply& reply) {
        const QString name = nameIn(arguments);
        const auto file = arguments.at("file").get<QByteArray>();
        all->erase(name);
        all->try_emplace(name, name);
        const auto samples = std::make_shared<QByteArray>();
        const Reply loaded{[=](Json duration, std::optional<ChannelFailure> failure) {
            const auto player = all->find(name);  // the player may have been closed meanwhile
            if (player != all->end()) player->second.load(*samples);
            reply(std::move(duration), std::move(failure));
        }};
        answerOffLoop(loaded, [=] {
            *samples = readSound(file, sampleRate);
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
