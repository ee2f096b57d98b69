#pragma once

#include <QObject>

// X11 tells of a key held down as released and pressed again, both at the same moment. Qt takes some of these for new
// presses, and a held Enter would confirm what it has just opened. This filter, on the application, marks them.
class HeldKeys final : public QObject {
    bool eventFilter(QObject* receiver, QEvent* event) override;

    int released_ = 0;
    quint64 releasedAt_ = 0;
};
