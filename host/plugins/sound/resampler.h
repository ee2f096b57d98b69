#pragma once

#include <memory>
#include <QAudioFormat>

extern "C" {
#include <libswresample/swresample.h>
}

struct SampleKind {
    AVChannelLayout channels;
    AVSampleFormat format;
    int rate;
};
SampleKind kindOf(const QAudioFormat& format);

// Turns samples of one kind into those of another, piece by piece. Devices get and give only what they have themselves:
// what systems convert for them sounds worse, or fails.
class Resampler {
public:
    Resampler(SampleKind from, SampleKind to);

    QByteArray convert(const QByteArray& samples);
    QByteArray convert(const uint8_t* const* channels, int count);
    QByteArray rest() { return convert(nullptr, 0); }  // gives the samples that were waiting for further ones

private:
    struct Free {
        void operator()(SwrContext* context) const { swr_free(&context); }
    };
    std::unique_ptr<SwrContext, Free> context_;
    const int bytesIn_, bytesOut_;  // a sample on all channels
};

// Throws the reason when a call of FFmpeg's has failed.
int check(int result);
