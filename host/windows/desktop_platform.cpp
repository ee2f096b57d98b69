#include "host/desktop_platform.h"

#include <windows.h>

#include <shellapi.h>

#include <iostream>
#include <QAbstractNativeEventFilter>
#include <QSettings>

#include "host/windows/key_times.h"
#include "host/windows/proxies.h"

namespace {

// The result is empty when the argument is no valid text: half of a character can't be written in UTF-8.
QByteArray utf8(const wchar_t* text) {
    const auto convert = [text](char* buffer, int room) {
        return WideCharToMultiByte(CP_UTF8, WC_ERR_INVALID_CHARS, text, -1, buffer, room, nullptr, nullptr);
    };
    QByteArray converted{std::max(convert(nullptr, 0) - 1, 0), '\0'};
    convert(converted.data(), int(converted.size()) + 1);
    return converted;
}

// Tells the user's choice of light or dark programs, now and at every change.
class ThemeFollower : public QObject, QAbstractNativeEventFilter {
public:
    ThemeFollower(QObject* parent, std::function<void(bool isDark)> changed)
        : QObject{parent}, changed_{std::move(changed)} {
        qApp->installNativeEventFilter(this);
        reportTheme();
    }

private:
    bool nativeEventFilter(const QByteArray&, void* event, qintptr*) override {
        const auto message = static_cast<MSG*>(event)->message;
        if (message == WM_SETTINGCHANGE || message == WM_DWMCOLORIZATIONCOLORCHANGED) reportTheme();
        return false;
    }

    void reportTheme() {
        const QSettings choice{R"(HKEY_CURRENT_USER\Software\Microsoft\Windows\CurrentVersion\Themes\Personalize)",
                               QSettings::NativeFormat};
        const QVariant isLight = choice.value("AppsUseLightTheme");
        if (!isLight.isValid() || std::exchange(last_, isLight) == isLight) return;
        changed_(isLight.toInt() == 0);
    }

    std::function<void(bool isDark)> changed_;
    QVariant last_;
};

}  // namespace

DesktopPlatform::DesktopPlatform(int, char** arguments) : name_{arguments[0], nullptr} {
    int count = 0;
    wchar_t** const texts = CommandLineToArgvW(GetCommandLineW(), &count);
    for (int i = 0; texts && i < count; ++i) commandLine_.append(utf8(texts[i]));
    LocalFree(texts);
    useSystemProxies();
    qAddPreRoutine(dateKeysWhenPressed);  // once Qt has started
}

bool DesktopPlatform::attachToParentConsole() { return AttachConsole(ATTACH_PARENT_PROCESS); }

bool DesktopPlatform::isDebugged() const { return IsDebuggerPresent(); }

void DesktopPlatform::openConsole() {
    if (!AllocConsole()) return;
    std::freopen("CONOUT$", "w", stdout);
    std::freopen("CONOUT$", "w", stderr);
    std::ios::sync_with_stdio();
}

bool DesktopPlatform::takesInstallers() const { return true; }

void DesktopPlatform::followTheme(QObject* follower, std::function<void(bool)> changed) {
    new ThemeFollower{follower, std::move(changed)};
}
