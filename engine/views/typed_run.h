#pragma once

#include <QKeyEvent>

#include "engine/clock.h"

// Letters that are typed one after the other. A scan gun types like a keyboard, but faster than any hand. Keys that
// wait for a busy computer tell when they were read, as if after a rest: only what was typed by hand ends with a rest.
struct TypedRun {
    static constexpr qint64 pace = 60;   // milliseconds from key to key, on average: no hand is as fast
    static constexpr qint64 rest = 400;  // nobody comes from the keys to the trigger sooner

    QString text = {};
    qsizetype from = 0;  // where it went on after the last rest
    qint64 wentOnAt = 0, lastAt = 0;

    void add(const QKeyEvent& letter);
    bool isByHand() const { return lastAt - wentOnAt > pace * (text.size() - from - 1); }  // since that rest
};

// A gun may still send more letters, and Enter: what a whole number leads to waits as long.
inline constexpr Millis untilGunIsDone = 80ms;

bool isLetter(const QKeyEvent& key);
qint64 timeOf(const QKeyEvent& key);
