#pragma once

#include <optional>
#include <QByteArray>

class QKeyEvent;
class QWindow;

// Gives each key that a window hears the time at which it was pressed, however late a busy program or a screen reader
// hands it on. The keys of a scan gun are known by these times.
void keepKeyTimes(QWindow* window);

// What differs from system to system: the press that an event of the system tells of, if it does, and the same number
// for the key that Qt makes of it.
struct KeyPress {
    quint32 key;
    quint64 time;  // in milliseconds
};
std::optional<KeyPress> keyPressIn(const QByteArray& kind, const void* event);
quint32 systemKeyOf(const QKeyEvent& key);
