#pragma once

class QAudioDevice;
class QAudioFormat;

void prepareDevices();  // once, before any is looked for

bool isMicrophoneOpen();  // the user may close it to programs

// What the loudspeaker takes as it is. Whatever else it is given, the system has to convert, and not every one can.
QAudioFormat formatOf(const QAudioDevice& loudspeaker);
