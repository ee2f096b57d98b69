#pragma once

#include <QKeyEvent>

#include "engine/clock.h"

// Letters that are typed one after the other. A scan gun types like a keyboard, but faster than any hand.
struct TypedRun {
    static constexpr qint64 pace = 60;   // milliseconds from key to key, on average: no hand is as fast
    static constexpr qint64 rest = 400;  // nobody comes from the keys to the trigger sooner

    QString text = {};
    qint64 begunAt = 0, lastAt = 0;

    void add(const QKeyEvent& letter);
    bool isByHand() const { return text.size() < 2 || lastAt - begunAt > pace * (text.size() - 1); }
};

// A gun may still send more letters, and Enter: what a whole number leads to waits for the end of them.
[[nodiscard]] Timer whenGunIsDone(std::function<void()> call);
bool isGunAwaited();

void typeIn(QWidget& field, const QString& letters);  // that were typed elsewhere, before any key that still waits

bool isLetter(const QKeyEvent& key);
bool isEnter(const QKeyEvent& key);  // either of them
bool isShift(const QKeyEvent& key);  // or another that only changes what is pressed with it
qint64 timeOf(const QKeyEvent& key);
