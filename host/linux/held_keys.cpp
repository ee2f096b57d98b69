#include "host/linux/held_keys.h"

#include <QCoreApplication>
#include <QKeyEvent>

bool HeldKeys::eventFilter(QObject* receiver, QEvent* event) {
    const bool isPress = event->type() == QEvent::KeyPress;
    if (!receiver->isWindowType() || (!isPress && event->type() != QEvent::KeyRelease)) return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (!isPress) {
        released_ = key.key(), releasedAt_ = key.timestamp();
        return false;
    }
    const bool isHeld = key.key() == released_ && key.timestamp() == releasedAt_ && releasedAt_ != 0;
    if (!isHeld || key.isAutoRepeat()) return false;
    QKeyEvent marked{QEvent::KeyPress,
                     key.key(),
                     key.modifiers(),
                     key.nativeScanCode(),
                     key.nativeVirtualKey(),
                     key.nativeModifiers(),
                     key.text(),
                     true,
                     quint16(key.count())};
    marked.setTimestamp(key.timestamp());
    QCoreApplication::sendEvent(receiver, &marked);
    event->setAccepted(marked.isAccepted());
    return true;
}
