#include "host/key_times.h"

#include <windows.h>

#include <QKeyEvent>

// Qt itself gives a key the time at which it comes to handle Windows' message.

std::optional<KeyPress> keyPressIn(const QByteArray&, const void* event) {
    const auto& message = *static_cast<const MSG*>(event);
    if (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN) return std::nullopt;
    return KeyPress{quint32(message.wParam), message.time};
}

quint32 systemKeyOf(const QKeyEvent& key) { return key.nativeVirtualKey(); }
