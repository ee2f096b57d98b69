#include "host/plugins/sound/resampler.h"

#include <stdexcept>

namespace {

int bytesOf(const SampleKind& kind) { return kind.channels.nb_channels * av_get_bytes_per_sample(kind.format); }

}  // namespace

int check(int result) {
    if (result >= 0) return result;
    char reason[AV_ERROR_MAX_STRING_SIZE];
    throw std::runtime_error{av_make_error_string(reason, sizeof reason, result)};
}

SampleKind kindOf(const QAudioFormat& format) {
    SampleKind kind{{}, AV_SAMPLE_FMT_FLT, format.sampleRate()};
    av_channel_layout_default(&kind.channels, format.channelCount());
    if (format.sampleFormat() == QAudioFormat::UInt8) kind.format = AV_SAMPLE_FMT_U8;
    if (format.sampleFormat() == QAudioFormat::Int16) kind.format = AV_SAMPLE_FMT_S16;
    if (format.sampleFormat() == QAudioFormat::Int32) kind.format = AV_SAMPLE_FMT_S32;
    return kind;
}

Resampler::Resampler(SampleKind from, SampleKind to) : bytesIn_{bytesOf(from)}, bytesOut_{bytesOf(to)} {
    SwrContext* made = nullptr;
    check(swr_alloc_set_opts2(&made, &to.channels, to.format, to.rate, &from.channels, from.format, from.rate, 0,
                              nullptr));
    context_.reset(made);
    check(swr_init(made));
}

QByteArray Resampler::convert(const QByteArray& samples) {
    const auto* all = reinterpret_cast<const uint8_t*>(samples.constData());
    return convert(&all, int(samples.size()) / bytesIn_);
}

QByteArray Resampler::convert(const uint8_t* const* channels, int count) {
    const int room = check(swr_get_out_samples(context_.get(), count));
    QByteArray converted{qsizetype{room} * bytesOut_, Qt::Uninitialized};
    auto* out = reinterpret_cast<uint8_t*>(converted.data());
    auto** in = const_cast<const uint8_t**>(channels);
    converted.truncate(qsizetype{check(swr_convert(context_.get(), &out, room, in, count))} * bytesOut_);
    return converted;
}
