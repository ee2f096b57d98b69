#include "host/plugins/sound/sound_files.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}
#include <optional>
#include <QBuffer>
#include <stdexcept>

#include "host/plugins/sound/resampler.h"

namespace {

template <auto free>
struct Free {
    template <class T>
    void operator()(T* value) const {
        free(&value);
    }
};

// Gives the part of the file that was written so far.
QByteArray takeWritten(AVFormatContext& file) {
    uint8_t* bytes = nullptr;
    const int size = file.pb ? avio_close_dyn_buf(std::exchange(file.pb, nullptr), &bytes) : 0;
    const QByteArray written{reinterpret_cast<const char*>(bytes), size};
    av_free(bytes);
    return written;
}
void closeWritten(AVFormatContext** file) {
    takeWritten(**file);
    avformat_free_context(*file);
}

// --- a file in memory, as the codecs read it

int readPart(void* file, uint8_t* part, int size) {
    const qint64 count = static_cast<QBuffer*>(file)->read(reinterpret_cast<char*>(part), size);
    return count > 0 ? int(count) : AVERROR_EOF;
}

int64_t moveTo(void* file, int64_t offset, int from) {
    auto& buffer = *static_cast<QBuffer*>(file);
    if (from & AVSEEK_SIZE) return buffer.size();
    from &= ~AVSEEK_FORCE;
    const qint64 position = offset + (from == SEEK_CUR ? buffer.pos() : from == SEEK_END ? buffer.size() : 0);
    return buffer.seek(position) ? position : AVERROR(EINVAL);
}

void closeRead(AVIOContext** file) {
    av_freep(&(*file)->buffer);
    avio_context_free(file);
}

using Codec = std::unique_ptr<AVCodecContext, Free<avcodec_free_context>>;
using Frame = std::unique_ptr<AVFrame, Free<av_frame_free>>;
using Packet = std::unique_ptr<AVPacket, Free<av_packet_free>>;

// A few bytes may claim hours of sound, which would fill the memory.
constexpr int lowestRate = 4'000, highestRate = 192'000, longestSound = 60 * 60;  // the last in seconds

// The format may change within a file.
class ToSamples {
public:
    explicit ToSamples(int sampleRate) : to_{AV_CHANNEL_LAYOUT_MONO, AV_SAMPLE_FMT_S16, sampleRate} {}

    void add(const AVFrame& frame) {
        const auto format = AVSampleFormat(frame.format);
        const bool isSameKind = resampler_ && frame.sample_rate == from_.rate && format == from_.format &&
                                frame.ch_layout.nb_channels == from_.channels.nb_channels;
        if (!isSameKind) {
            if (frame.sample_rate < lowestRate || frame.sample_rate > highestRate)
                throw std::runtime_error{"no sound has such a rate"};
            finish();
            from_ = {frame.ch_layout, format, frame.sample_rate};
            resampler_.emplace(from_, to_);
        }
        samples_ += resampler_->convert(frame.extended_data, frame.nb_samples);
        if (samples_.size() / 2 / to_.rate > longestSound) throw std::runtime_error{"the sound is too long"};
    }
    QByteArray finish() {
        if (resampler_) samples_ += resampler_->rest();
        return samples_;
    }

private:
    const SampleKind to_;
    SampleKind from_{};
    std::optional<Resampler> resampler_;
    QByteArray samples_;
};

}  // namespace

QByteArray readSound(const QByteArray& file, int sampleRate) {
    QBuffer buffer;
    buffer.setData(file);
    buffer.open(QBuffer::ReadOnly);
    constexpr int part = 4096;
    auto* const partBuffer = static_cast<uint8_t*>(av_malloc(part));
    const std::unique_ptr<AVIOContext, Free<closeRead>> source{
        avio_alloc_context(partBuffer, part, 0, &buffer, readPart, nullptr, moveTo)};

    // Voice notes come from other people, so only kinds of files are read that can't point to further ones.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "format_whitelist", "mov,wav,mp3,ogg,aac,matroska", 0);
    AVFormatContext* opened = avformat_alloc_context();
    opened->pb = source.get();
    const int result = avformat_open_input(&opened, nullptr, nullptr, &options);
    av_dict_free(&options);
    check(result);
    const std::unique_ptr<AVFormatContext, Free<avformat_close_input>> closing{opened};
    check(avformat_find_stream_info(opened, nullptr));
    const AVCodec* kind = nullptr;
    const int stream = check(av_find_best_stream(opened, AVMEDIA_TYPE_AUDIO, -1, -1, &kind, 0));
    const Codec codec{avcodec_alloc_context3(kind)};
    check(avcodec_parameters_to_context(codec.get(), opened->streams[stream]->codecpar));
    check(avcodec_open2(codec.get(), kind, nullptr));

    ToSamples samples{sampleRate};
    const Frame frame{av_frame_alloc()};
    const auto takeFrames = [&] {
        while (avcodec_receive_frame(codec.get(), frame.get()) == 0) samples.add(*frame);
    };
    for (const Packet packet{av_packet_alloc()}; av_read_frame(opened, packet.get()) == 0;
         av_packet_unref(packet.get())) {
        if (packet->stream_index != stream) continue;
        avcodec_send_packet(codec.get(), packet.get());  // a damaged packet is heard as a short silence
        takeFrames();
    }
    avcodec_send_packet(codec.get(), nullptr);
    takeFrames();
    return samples.finish();
}

struct AacFile::Encoder {
    std::unique_ptr<AVFormatContext, Free<closeWritten>> file;
    Codec codec;
    Frame frame{av_frame_alloc()};
    Packet packet{av_packet_alloc()};
    QByteArray waiting;  // samples that don't fill a frame yet

    Encoder(int sampleRate, int channels, int bitRate) {
        const AVCodec* aac = avcodec_find_encoder(AV_CODEC_ID_AAC);
        if (!aac) throw std::runtime_error{"no AAC encoder"};
        codec.reset(avcodec_alloc_context3(aac));
        codec->profile = FF_PROFILE_AAC_LOW;
        codec->sample_fmt = AV_SAMPLE_FMT_FLTP;
        codec->sample_rate = sampleRate;
        codec->time_base = {1, sampleRate};
        codec->bit_rate = bitRate;
        codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        av_channel_layout_default(&codec->ch_layout, channels);
        check(avcodec_open2(codec.get(), aac, nullptr));

        AVFormatContext* made = nullptr;
        check(avformat_alloc_output_context2(&made, nullptr, "ipod",
                                             "vocal.m4a"));  // this kind has the brand of an M4A file
        file.reset(made);
        AVStream* stream = avformat_new_stream(made, nullptr);
        check(avcodec_parameters_from_context(stream->codecpar, codec.get()));
        check(avio_open_dyn_buf(&made->pb));
        check(avformat_write_header(made, nullptr));

        frame->format = codec->sample_fmt;
        frame->nb_samples = codec->frame_size;
        frame->sample_rate = sampleRate;
        av_channel_layout_copy(&frame->ch_layout, &codec->ch_layout);
        frame->pts = 0;
        check(av_frame_get_buffer(frame.get(), 0));
    }

    int channels() const { return codec->ch_layout.nb_channels; }
    qsizetype frameBytes() const { return codec->frame_size * channels() * sizeof(qint16); }

    void encode(const QByteArray& samples) {
        const auto* sample = reinterpret_cast<const qint16*>(samples.data());
        frame->nb_samples = samples.size() / sizeof(qint16) / channels();
        check(av_frame_make_writable(frame.get()));
        for (int i = 0; i < frame->nb_samples; ++i)
            for (int channel = 0; channel < channels(); ++channel)
                reinterpret_cast<float*>(frame->data[channel])[i] = *sample++ / 32768.0F;
        check(avcodec_send_frame(codec.get(), frame.get()));
        frame->pts += frame->nb_samples;
        writePackets();
    }

    void writePackets() {
        while (avcodec_receive_packet(codec.get(), packet.get()) == 0) {
            av_packet_rescale_ts(packet.get(), codec->time_base, file->streams[0]->time_base);
            check(av_interleaved_write_frame(file.get(), packet.get()));
        }
    }
};

AacFile::AacFile(int sampleRate, int channels, int bitRate)
    : encoder_{std::make_unique<Encoder>(sampleRate, channels, bitRate)} {}

AacFile::~AacFile() = default;

void AacFile::write(const QByteArray& samples) {
    QByteArray& waiting = encoder_->waiting;
    waiting += samples;
    const qsizetype length = encoder_->frameBytes();
    qsizetype start = 0;
    for (; start + length <= waiting.size(); start += length) encoder_->encode(waiting.mid(start, length));
    waiting.remove(0, start);
}

QByteArray AacFile::finish() {
    if (!encoder_->waiting.isEmpty()) encoder_->encode(encoder_->waiting);
    check(avcodec_send_frame(encoder_->codec.get(), nullptr));
    encoder_->writePackets();
    check(av_write_trailer(encoder_->file.get()));
    return takeWritten(*encoder_->file);
}
