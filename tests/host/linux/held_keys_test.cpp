/*
 * Sends a window key events with chosen timestamps while a `HeldKeys` filter sits on the
 * application, and checks which presses reach the window marked as repeats.
 */
#include "host/linux/held_keys.h"

#include <gmock/gmock.h>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QWindow>

TEST(HeldKeys, AreToldFromPressesThatFollowOneAnother) {
    struct Window final : QWindow {
        void keyPressEvent(QKeyEvent* event) override { areHeld.push_back(event->isAutoRepeat()); }
        std::vector<bool> areHeld;
    } window;
    HeldKeys heldKeys;
    qApp->installEventFilter(&heldKeys);
    const auto send = [&window](QEvent::Type type, quint64 at) {
        QKeyEvent event{type, Qt::Key_Return, Qt::NoModifier};
        event.setTimestamp(at);
        QCoreApplication::sendEvent(&window, &event);
    };
    send(QEvent::KeyPress, 1000);
    send(QEvent::KeyRelease, 1500);
    // Comes at the very time of the release before it, so it counts as held. The press at 1600
    // follows its release at 1540 by 60 and counts as new.
    send(QEvent::KeyPress, 1500);
    send(QEvent::KeyRelease, 1540);
    send(QEvent::KeyPress, 1600);
    EXPECT_THAT(window.areHeld, testing::ElementsAre(false, true, false));
}
