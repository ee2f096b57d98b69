#include "host/desktop_platform.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusVariant>

namespace {

constexpr auto portal = "org.freedesktop.portal.Desktop";
constexpr auto portalPath = "/org/freedesktop/portal/desktop";
constexpr auto portalSettings = "org.freedesktop.portal.Settings";
constexpr auto appearance = "org.freedesktop.appearance";
constexpr auto colourScheme = "color-scheme";

// Reads the desktop's appearance setting over D-Bus, now and at every change.
class ThemeFollower : public QObject {
    Q_OBJECT

public:
    ThemeFollower(QObject* parent, std::function<void(bool isDark)> changed)
        : QObject{parent}, changed_{std::move(changed)} {
        auto bus = QDBusConnection::sessionBus();
        if (!bus.isConnected()) return;
        bus.connect(portal, portalPath, portalSettings, "SettingChanged", this, SLOT(settingChanged(QDBusMessage)));
        auto question = QDBusMessage::createMethodCall(portal, portalPath, portalSettings, "Read");
        question << appearance << colourScheme;
        auto* answer = new QDBusPendingCallWatcher{bus.asyncCall(question), this};
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            if (!answer->isError()) reportTheme(answer->reply().arguments().value(0));
            answer->deleteLater();
        });
    }

private Q_SLOTS:
    void settingChanged(const QDBusMessage& signal) {
        const QVariantList values = signal.arguments();
        if (values.value(0) == appearance && values.value(1) == colourScheme) reportTheme(values.value(2));
    }

private:
    void reportTheme(QVariant value) {
        while (value.canConvert<QDBusVariant>()) value = value.value<QDBusVariant>().variant();
        constexpr uint prefersDark = 1;
        changed_(value.toUInt() == prefersDark);
    }

    std::function<void(bool isDark)> changed_;
};

}  // namespace

DesktopPlatform::DesktopPlatform(int count, char** arguments) : name_{arguments[0], nullptr} {
    for (int i = 0; i < count; ++i) commandLine_.append(arguments[i]);
}

// On Linux a process shares its parent's terminal.
bool DesktopPlatform::attachToParentConsole() { return true; }
bool DesktopPlatform::isDebugged() const { return false; }
void DesktopPlatform::openConsole() {}

// On Linux the system's packages bring newer versions.
bool DesktopPlatform::takesInstallers() const { return false; }

void DesktopPlatform::followTheme(QObject* follower, std::function<void(bool)> changed) {
    new ThemeFollower{follower, std::move(changed)};
}

#include "desktop_platform.moc"
