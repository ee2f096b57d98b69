#pragma once

#include <functional>
#include <QByteArrayList>
#include <QPoint>

// Requests to the system before and around the program's window. The windows themselves are Qt's.
class Platform {
public:
    virtual ~Platform() = default;

    virtual bool attachToParentConsole() = 0;
    virtual bool isDebugged() const = 0;
    virtual void openConsole() = 0;

    // To be called once, before the first window.
    virtual void startWindowing() = 0;
    virtual QByteArrayList commandLine() const = 0;  // the program's name first
    virtual double dpiAt(QPoint point) const = 0;    // of the monitor nearest to the point

    // Tells whether the system asks programs to be dark: once it is known, and whenever it changes. Never calls on a
    // system without such a setting, nor once the follower is gone.
    virtual void followTheme(QObject* follower, std::function<void(bool isDark)> changed) = 0;

    // Whether newer versions come as installers that the program starts itself.
    virtual bool takesInstallers() const = 0;
};
