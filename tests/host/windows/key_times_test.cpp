/*
 * Passes key messages with set times through the native event filter, then sends the matching Qt
 * events and expects those times on them. All messages come before the first event, as when the
 * program was busy.
 */
#include "host/windows/key_times.h"

#include <windows.h>

#include <gtest/gtest.h>
#include <QAbstractEventDispatcher>
#include <QKeyEvent>
#include <QWindow>

TEST(KeyTimes, AreThoseOfThePressThoughTheProgramWasBusy) {
    dateKeysWhenPressed();
    // The same key twice, 10 ms apart: the times must be handed out in order, not just looked up
    // by key.
    const std::pair<char, DWORD> typed[] = {{'5', 2000}, {'3', 3500}, {'3', 3510}};
    for (const auto& [key, time] : typed) {
        MSG press{.message = WM_KEYDOWN, .wParam = WPARAM(key), .time = time};
        QAbstractEventDispatcher::instance()->filterNativeEvent("windows_generic_MSG", &press, nullptr);
    }
    QWindow window;
    for (const auto& [key, time] : typed) {
        QKeyEvent press{QEvent::KeyPress, key, {}, 0, quint32(key), 0};
        QCoreApplication::sendEvent(&window, &press);
        EXPECT_EQ(press.timestamp(), time);
    }
}
