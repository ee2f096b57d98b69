#include <algorithm>
#include <cmath>
#include <map>
#include <QAudioSource>
#include <QFile>
#include <QMediaDevices>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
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

// One recording of the microphone. Its samples go to a file or, without one, to the application.
class Recording {
public:
    Recording(QString name, int sampleRate, int channels)
        : name_{std::move(name)}, format_{samplesOf(sampleRate, channels)} {}

    void writeTo(const QString& path, int bitRate) {
        path_ = path;
        file_ = std::make_unique<AacFile>(path, format_.sampleRate(), format_.channelCount(), bitRate);
    }

    void start() {
        samples_ = source_.start();
        if (!samples_ || source_.error() != QAudio::NoError) throw std::runtime_error{"the microphone can't be opened"};
        QObject::connect(samples_, &QIODevice::readyRead, &source_, [this] { receive(); });
    }

    // Stopping is the only pause that every sound system comes back from.
    void pause() {
        if (!samples_) return;
        receive();
        source_.stop();
        samples_ = nullptr;
    }
    void resume() {
        if (!samples_) start();
    }

    Json stop() {
        pause();
        if (failure_) std::rethrow_exception(failure_);
        if (!file_) return nullptr;
        file_->finish();
        return path_;
    }

    Json cancel() {
        source_.stop();
        file_.reset();
        if (!path_.isEmpty()) QFile::remove(path_);
        return nullptr;
    }

private:
    void receive() {
        const QByteArray samples = resampler_.convert(samples_->readAll());
        if (!file_)
            tell("received", {"samples", samples});
        else if (!failure_)
            write(samples);
        unmeasured_ += samples;
        const qsizetype tenth = format_.bytesForDuration(100'000);
        for (; unmeasured_.size() >= tenth; unmeasured_.remove(0, tenth)) tellLevel(unmeasured_.first(tenth));
    }

    // A full disk is reported by `stop`: nobody waits here.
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
        tell("levelChanged", {"decibels", 20 * std::log10(loudest / 32768.0)});
    }

    void tell(const QString& event, const std::pair<const char*, Json>& value) {
        tellApplication(recordingEventsChannel, event, {{"recorder", name_}, {value.first, value.second}});
    }

    QString name_, path_;
    const QAudioFormat format_;
    const QAudioDevice microphone_ = QMediaDevices::defaultAudioInput();
    QAudioSource source_{microphone_, microphone_.preferredFormat()};
    Resampler resampler_{kindOf(source_.format()), kindOf(format_)};
    QIODevice* samples_ = nullptr;
    std::unique_ptr<AacFile> file_;
    std::exception_ptr failure_;
    QByteArray unmeasured_;
};

}  // namespace

void answerRecording() {
    const auto all = std::make_shared<std::map<QString, std::unique_ptr<Recording>>>();
    const auto nameIn = [](const Json& arguments) { return arguments.at("recorder").get<QString>(); };
    const auto of = [=](const Json& arguments) -> Recording& { return *all->at(nameIn(arguments)); };
    const auto start = [=](const Json& arguments) {
        if (QMediaDevices::defaultAudioInput().isNull()) throw std::runtime_error{"there is no microphone"};
        auto recording = std::make_unique<Recording>(nameIn(arguments), arguments.at("sampleRate").get<int>(),
                                                     arguments.at("channels").get<int>());
        recording->start();
        if (arguments.contains("path"))
            recording->writeTo(arguments.at("path").get<QString>(), arguments.at("bitRate").get<int>());
        (*all)[nameIn(arguments)] = std::move(recording);
    };
    const auto end = [=](auto step) {
        return [=](const Json& arguments) {
            const auto ended = all->extract(nameIn(arguments));
            return ended ? step(*ended.mapped()) : Json();
        };
    };
    answerMethods(recordingChannel, {{"hasPermission", [](const Json&) { return true; }},  // a desktop doesn't ask
                                     {"start", start},
                                     {"pause", [=](const Json& arguments) { of(arguments).pause(); }},
                                     {"resume", [=](const Json& arguments) { of(arguments).resume(); }},
                                     {"stop", end([](Recording& recording) { return recording.stop(); })},
                                     {"cancel", end([](Recording& recording) { return recording.cancel(); })}});
}
