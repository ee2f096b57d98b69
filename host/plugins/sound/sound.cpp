#include "host/plugins/sound/sound.h"

#include <QAudioFormat>

#include "host/plugins/plugins.h"

QAudioFormat samplesOf(int sampleRate, int channels) {
    QAudioFormat format;
    format.setSampleRate(sampleRate);
    format.setChannelCount(channels);
    format.setSampleFormat(QAudioFormat::Int16);
    return format;
}

void answerChannels(QWidget&) {
#ifdef Q_OS_LINUX
    qputenv("QT_MEDIA_BACKEND", "ffmpeg");  // opens devices without further plugins
    qputenv("PULSE_LATENCY_MSEC", "100");   // else a microphone may deliver up to two seconds late
#endif
    answerRecording();
    answerPlaying();
}
