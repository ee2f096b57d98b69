#include "engine/views/typed_run.h"

void TypedRun::add(const QKeyEvent& letter) {
    const qint64 now = timeOf(letter);
    const bool isRested = text.isEmpty() || now - lastAt > rest;
    const bool isAlone = from > 0 && text.size() == from + 1;  // between two rests
    if (isRested && (isByHand() || isAlone)) text.clear();
    if (isRested) from = text.size(), wentOnAt = now;
    lastAt = now;
    text += letter.text();
}

bool isLetter(const QKeyEvent& key) {
    const bool isCommand = key.modifiers() & (Qt::ControlModifier | Qt::MetaModifier);
    return !isCommand && !key.text().isEmpty() && key.text().front().isPrint();
}

// A screen reader hands keys on without the time at which they were pressed.
qint64 timeOf(const QKeyEvent& key) { return key.timestamp() ? qint64(key.timestamp()) : qint64(uptime()); }
