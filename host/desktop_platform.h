#pragma once

#include <memory>
#include <QApplication>

#include "host/platform.h"

// The desktop this program runs on. The folders linux/ and windows/ hold what only one system has.
class DesktopPlatform : public Platform {
public:
    DesktopPlatform(int count, char** arguments);

    bool attachToParentConsole() override;
    bool isDebugged() const override;
    void openConsole() override;
    void startWindowing() override;
    QByteArrayList commandLine() const override { return commandLine_; }
    double dpiAt(QPoint point) const override;
    void followTheme(QObject* follower, std::function<void(bool isDark)> changed) override;
    bool takesInstallers() const override;

private:
    QByteArrayList commandLine_;
    // Qt sees the program's name only: every other argument is the application's.
    int nameCount_ = 1;
    char* name_[2];
    std::unique_ptr<QApplication> application_;
};
