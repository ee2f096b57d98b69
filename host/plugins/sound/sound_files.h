#pragma once

#include <memory>
#include <QByteArray>

// Sound files in memory, to and from 16-bit samples. Both fail with an exception.

// Reads the whole file into one channel.
QByteArray readSound(const QByteArray& file, int sampleRate);

// AAC-LC in an MPEG-4 file, written as the samples come.
class AacFile {
public:
    AacFile(int sampleRate, int channels, int bitRate);
    ~AacFile();

    void write(const QByteArray& samples);
    QByteArray finish();

private:
    struct Encoder;
    std::unique_ptr<Encoder> encoder_;
};
