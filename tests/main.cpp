#include <gmock/gmock.h>

#include <QApplication>
#include <QTemporaryDir>

#include "engine/assets.h"
#include "engine/channels/work_threads.h"

// Qt's network thread may leave a request behind when the program ends in its midst. Of a damaged PDF document Qt never
// frees what it had read.
extern "C" const char* __lsan_default_suppressions() { return "leak:libQt6Network\nleak:libQt6Pdf\n"; }

// Libraries that are loaded while a test runs, as those of picture formats are, have memory of their own in each
// thread. The sanitizer takes its place from them, reads it wrongly at the end, and dies of it.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }

int main(int count, char** arguments) {
    const QTemporaryDir home;  // leaves this computer's own files alone, and those of other tests
    qputenv("HOME", home.path().toLocal8Bit());
    for (const char* own : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"}) qunsetenv(own);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application{count, arguments};
    for (const auto effect : {Qt::UI_General, Qt::UI_AnimateMenu})  // whatever this computer's user prefers
        QApplication::setEffectEnabled(effect);
    loadFonts();
    application.setFont(QFont{"Inter"});  // what a text measures doesn't depend on this computer's fonts
    testing::InitGoogleMock(&count, arguments);
    const int result = RUN_ALL_TESTS();
    finishWork();
    return result;
}
