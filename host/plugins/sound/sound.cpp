#include "host/plugins/sound/sound.h"

#include "host/plugins/plugins.h"
#include "host/plugins/sound/devices.h"

void answerChannels(QWidget&) {
    prepareDevices();
    answerRecording();
    answerPlaying();
}
