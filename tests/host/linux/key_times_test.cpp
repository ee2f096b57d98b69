/*
 * Passes raw xcb key presses to the dispatcher's native filters, then sends the window Qt copies
 * that carry no time, and checks that each copy is heard with the time of its raw press.
 */
#include "host/key_times.h"

#include <gtest/gtest.h>
#include <xcb/xproto.h>

#include <QAbstractEventDispatcher>
#include <QKeyEvent>
#include <QWindow>

namespace {

struct Listener : QWindow {
    void keyPressEvent(QKeyEvent* key) override { heardAt.push_back(key->timestamp()); }
    std::vector<quint64> heardAt;
};

void press(quint8 key, quint32 time) {
    xcb_key_press_event_t event{.response_type = XCB_KEY_PRESS, .detail = key, .time = time};
    QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", &event, nullptr);
}

}  // namespace

TEST(KeyTimes, AreThoseOfThePressesAlsoBehindAScreenReader) {
    Listener window;
    keepKeyTimes(&window);
    press(37, 900);  // a key that only the system hears
    press(10, 1000);
    press(11, 1400);
    // Both raw presses came before the first copy, so times are matched by key code: the latest
    // time alone would give 1400 twice, and plain order would give 900 first.
    for (const quint32 key : {10, 11}) {
        QKeyEvent copy{QEvent::KeyPress, Qt::Key_1, {}, key, 0, 0, "1"};
        QCoreApplication::sendEvent(&window, &copy);
    }
    EXPECT_EQ(window.heardAt, (std::vector<quint64>{1000, 1400}));
}
