#pragma once

#include "engine/views/view.h"

// The line in which one writes or speaks. While a voice is recorded, it shows that instead. The microphone is held
// and let go to send, or tapped to go on by itself.
struct VoiceNoteCapture {
    std::vector<View> above;  // none of it is shown while somebody speaks
    View writing;
    View sendButton;  // in the microphone's place, once there is something written
    std::function<void(QByteArray file)> onRecorded;
    class State;
    static OpenedPart open();
};
