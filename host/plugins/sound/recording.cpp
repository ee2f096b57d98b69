#include <algorithm>
#include <cmath>
#include <map>
#include <QAudioSource>
#include <QMediaDevices>
#include <QPointer>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/sound/devices.h"
#include "host/plugins/sound/resampler.h"
#include "host/plugins/sound/sound.h"
#include "host/plugins/sound/sound_files.h"

namespace {

QAudioFormat samplesOf(int sampleRate, int channels) {
    QAudioFormat format;
    format.setSampleRate(sampleRate);
    format.setChannelCount(channels);
    format.setSampleFormat(QAudioFormat::Int16);
    return format;
}

// One recording of the microphone.
class Recording {
public:
    Recording(QString name, int sampleRate, int channels)
        : name_{std::move(name)}, format_{samplesOf(sampleRate, channels)} {
        QObject::connect(source_.get(), &QAudioSource::stateChanged, source_.get(), [this](QAudio::State state) {
            if (state == QAudio::StoppedState && source_->error() != QAudio::NoError)
                tellApplication(recordingEventsChannel, "paused", {{"recorder", name_}});
        });
    }
    ~Recording() {
        source_->disconnect();
        source_->stop();
    }

    void compress(int bitRate) {
        file_ = std::make_unique<AacFile>(format_.sampleRate(), format_.channelCount(), bitRate);
    }

    void start() {
        heard_ = source_->start();
        if (source_->error() != QAudio::NoError) heard_ = nullptr;  // a later call may try again
        if (!heard_) throw std::runtime_error{"the microphone can't be opened"};
        QObject::connect(heard_, &QIODevice::readyRead, source_.get(), [this] { receive(); });
    }

    // The source is stopped, since not every sound system comes back from a real pause.
    void pause() {
        if (!heard_) return;
        receive();
        source_->stop();
        heard_ = nullptr;
    }
    void resume() {
        if (!heard_) start();
    }

    QByteArray stop() {
        pause();
        if (failure_) std::rethrow_exception(failure_);
        return file_ ? file_->finish() : samples_;
    }

private:
    void receive() {
        const QByteArray samples = resampler_.convert(heard_->readAll());
        if (!file_)
            samples_ += samples;
        else if (!failure_)
            write(samples);
        unmeasured_ += samples;
        const qsizetype tenth = format_.bytesForDuration(100'000);
        for (; unmeasured_.size() >= tenth; unmeasured_.remove(0, tenth)) tellLevel(unmeasured_.first(tenth));
    }

    // Nobody waits for this to end, so `stop` reports its failure.
    void write(const QByteArray& samples) {
        try {
            file_->write(samples);
        } catch (...) {
            failure_ = std::current_exception();
        }
    }

    void tellLevel(const QByteArray& samples) {
        const auto* sample = reinterpret_cast<const qint16*>(samples.constData());
        int loudest = 1;
        for (qsizetype i = 0; i < samples.size() / 2; ++i) loudest = std::max(loudest, std::abs(int{sample[i]}));
        tellApplication(recordingEventsChannel, "levelChanged",
                        {{"recorder", name_}, {"decibels", 20 * std::log10(loudest / 32768.0)}});
    }

    QString name_;
    const QAudioFormat format_;
    const QAudioDevice microphone_ = QMediaDevices::defaultAudioInput();
    const Device<QAudioSource> source_{new QAudioSource{microphone_, microphone_.preferredFormat()}};
    Resampler resampler_{kindOf(source_->format()), kindOf(format_)};
    QPointer<QIODevice> heard_;  // gone when the microphone is unplugged
    std::unique_ptr<AacFile> file_;
    std::exception_ptr failure_;
    QByteArray samples_, unmeasured_;
};

}  // namespace

void answerRecording() {
    const auto all = std::make_shared<std::map<QString, std::unique_ptr<Recording>>>();
    const auto nameIn = [](const Json& arguments) { return arguments.at("recorder").get<QString>(); };
    const auto of = [=](const Json& arguments) -> Recording& { return *all->at(nameIn(arguments)); };
    const auto start = [=](const Json& arguments) {
        if (QMediaDevices::defaultAudioInput().isNull()) throw ChannelFailure{notAvailable, "there is no microphone"};
        auto recording = std::make_unique<Recording>(nameIn(arguments), arguments.at("sampleRate").get<int>(),
                                                     arguments.at("channels").get<int>());
        recording->start();
        if (arguments.contains("bitRate")) recording->compress(arguments.at("bitRate").get<int>());
        (*all)[nameIn(arguments)] = std::move(recording);
    };
    const auto stop = [=](const Json& arguments) {
        const auto stopped = all->extract(nameIn(arguments));
        return stopped ? Json(stopped.mapped()->stop()) : Json();
    };
    answerMethods(recordingChannel, {{"hasPermission", [](const Json&) { return isMicrophoneOpen(); }},
                                     {"start", start},
                                     {"pause", [=](const Json& arguments) { of(arguments).pause(); }},
                                     {"resume", [=](const Json& arguments) { of(arguments).resume(); }},
                                     {"stop", stop},
                                     {"cancel", [=](const Json& arguments) { all->erase(nameIn(arguments)); }}});
}
