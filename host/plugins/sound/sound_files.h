#pragma once

#include <memory>
#include <QByteArray>
#include <QString>

// Sound files, to and from 16-bit samples. Both fail with an exception.

// The whole file on one channel.
QByteArray readSound(const QString& path, int sampleRate);

// AAC-LC in an MPEG-4 file, written as the samples come. Without `finish` the file is of no use.
class AacFile {
public:
    AacFile(const QString& path, int sampleRate, int channels, int bitRate);
    ~AacFile();

    void write(const QByteArray& samples);
    void finish();

private:
    struct Encoder;
    std::unique_ptr<Encoder> encoder_;
};
