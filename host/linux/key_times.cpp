#include "host/key_times.h"

#include <xcb/xproto.h>

#include <QKeyEvent>

// While a screen reader runs, Qt shows it every key first and then hands on a copy without a time.

std::optional<KeyPress> keyPressIn(const QByteArray& kind, const void* event) {
    if (kind != "xcb_generic_event_t") return std::nullopt;
    const auto& press = *static_cast<const xcb_key_press_event_t*>(event);
    constexpr int sentByProgram = 0x80;
    if ((press.response_type & ~sentByProgram) != XCB_KEY_PRESS) return std::nullopt;
    return KeyPress{press.detail, press.time};
}

quint32 systemKeyOf(const QKeyEvent& key) { return key.nativeScanCode(); }
