#include <QApplication>

#include "host/desktop_platform.h"
#include "host/linux/held_keys.h"
#include "host/program.h"

int main(int count, char** arguments) {
    DesktopPlatform platform{count, arguments};
    HeldKeys heldKeys;
    return runProgram(platform, [&heldKeys](const ApplicationStart& start) {
        qApp->installEventFilter(&heldKeys);
        return openApplicationLibrary(start);
    });
}
