#pragma once

#include <memory>
#include <QApplication>

#include "host/platform.h"

// The desktop this program runs on.
class DesktopPlatform : public Platform {
public:
    DesktopPlatform(int count, char** arguments);

    bool attachToParentConsole() override { return true; }  // a process here shares its parent's terminal
    bool isDebugged() const override { return false; }
    void openConsole() override {}
    void startWindowing() override;
    QByteArrayList commandLine() const override { return commandLine_; }
    double dpiAt(QPoint point) const override;
    void followTheme(QObject* follower, std::function<void(bool isDark)> changed) override;
    bool takesInstallers() const override { return false; }

private:
    QByteArrayList commandLine_;
    // Qt sees the program's name only: every other argument is the application's.
    int nameCount_ = 1;
    char* name_[2];
    std::unique_ptr<QApplication> application_;
};
