#include "host/plugins/sound/devices.h"

#include <QAudioDevice>

void prepareDevices() {
    qputenv("QT_MEDIA_BACKEND", "ffmpeg");  // this backend opens devices without further plugins
    qputenv("PULSE_LATENCY_MSEC", "100");   // without it a microphone may deliver up to two seconds late
}

bool isMicrophoneOpen() { return true; }

QAudioFormat formatOf(const QAudioDevice& loudspeaker) { return loudspeaker.preferredFormat(); }
