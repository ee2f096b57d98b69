#include <gmock/gmock.h>

#include <QApplication>
#include <QTemporaryDir>

#include "engine/assets.h"

// Qt's network thread may leave a request behind when the program ends in its midst.
extern "C" const char* __lsan_default_suppressions() { return "leak:libQt6Network\n"; }

int main(int count, char** arguments) {
    const QTemporaryDir home;  // leaves this computer's own files alone, and those of other tests
    qputenv("HOME", home.path().toLocal8Bit());
    for (const char* own : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"}) qunsetenv(own);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application{count, arguments};
    useAssets();
    application.setFont(QFont{"Inter"});  // what a text measures doesn't depend on this computer's fonts
    testing::InitGoogleMock(&count, arguments);
    return RUN_ALL_TESTS();
}
