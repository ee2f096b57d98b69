#pragma once

#include <memory>
#include <QScopedPointer>

class QAudioDevice;
class QAudioFormat;

void prepareDevices();  // to be called once, before any device is looked for

// Qt handles whatever event is next while it destroys a device. So that waits until nobody is in the middle of
// anything, and a device has to be stopped first.
template <class T>
using Device = std::unique_ptr<T, QScopedPointerDeleteLater>;

bool isMicrophoneOpen();  // false when the user has closed it to programs

// The format that the loudspeaker takes as it is. Any other has to be converted by the system, and not every one can.
QAudioFormat formatOf(const QAudioDevice& loudspeaker);
