#include "host/key_times.h"

#include <windows.h>

#include <gmock/gmock.h>
#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QWindow>

TEST(KeyTimes, AreThoseOfThePressesHoweverBusyTheProgramWas) {
    struct Watch : QWindow {
        void keyPressEvent(QKeyEvent* key) override { times.push_back(key->timestamp()); }
        std::vector<quint64> times;
    } window;
    keepKeyTimes(&window);
    const auto press = [](WPARAM key, DWORD time) {
        MSG message{.message = WM_KEYDOWN, .wParam = key, .time = time};
        QAbstractEventDispatcher::instance()->filterNativeEvent("windows_generic_MSG", &message, nullptr);
    };
    const auto hear = [&window](quint32 key, quint64 time) {
        QKeyEvent event{QEvent::KeyPress, int(key), Qt::NoModifier, 0, key, 0};
        event.setTimestamp(time);
        QCoreApplication::sendEvent(&window, &event);
    };
    press('1', 1000);
    hear('1', 500);
    press(VK_PROCESSKEY, 1002);  // an input method keeps it
    press('2', 1005);
    press('3', 1010);
    hear('2', 900);
    hear('3', 900);
    EXPECT_THAT(window.times, testing::ElementsAre(1000, 1005, 1010));
}
