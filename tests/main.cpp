#include <gmock/gmock.h>

#include <QApplication>
#include <QStandardPaths>

int main(int count, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application{count, arguments};
    QStandardPaths::setTestModeEnabled(true);  // leaves this computer's own files alone
    testing::InitGoogleMock(&count, arguments);
    return RUN_ALL_TESTS();
}
