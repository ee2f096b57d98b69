#pragma once

#include <deque>

#include "engine/views/view.h"

// Pictures of recorded voices.

QString formatRecordingClock(Millis time);  // 1:05

// Thirty bars, always the same for one recording. Those already heard are lit.
struct VoiceNoteWaveform {
    static constexpr double width = 132;

    qint64 seed = 0;
    double progress = 0;
    double fade = 0.35;  // of the bars that aren't lit
    bool operator==(const VoiceNoteWaveform&) const = default;
    View build(Context& context) const;
};

// How loud it was lately, the newest at the right. It takes the width there is.
struct LiveLevelBars {
    std::deque<double> levels;
    bool isPaused = false;
    View build(Context& context) const;
};

// While the microphone is open.
struct RecordingPulseBadge {
    class State;
    static OpenedPart open();
};

// Above the button that is held: how far it is to where it may be let go.
struct SlideToLockHint {
    static constexpr double width = 48, height = 54;

    double progress = 0;
    bool operator==(const SlideToLockHint&) const = default;
    class State;
    static OpenedPart open();
};
