#pragma once

class QAudioDevice;
class QAudioFormat;

void prepareDevices();  // to be called once, before any device is looked for

bool isMicrophoneOpen();  // false when the user has closed it to programs

// The format that the loudspeaker takes as it is. Any other has to be converted by the system, and not every one can.
QAudioFormat formatOf(const QAudioDevice& loudspeaker);
