#include "host/plugins/notifier.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QWidget>

namespace {

constexpr auto service = "org.freedesktop.Notifications";
constexpr auto servicePath = "/org/freedesktop/Notifications";

class DesktopNotifier : public QObject, public Notifier {
    Q_OBJECT

public:
    explicit DesktopNotifier(QWidget& window) : window_{window} {
        bus_.connect(service, servicePath, service, "ActionInvoked", this, SLOT(opened(uint, QString)));
    }

    void show(const Json& notification) override {
        auto question = QDBusMessage::createMethodCall(service, servicePath, service, "Notify");
        question << "Tolvi" << 0u << "" << jsonText(jsonAt(notification, "title"))
                 << jsonText(jsonAt(notification, "text")) << QStringList{"default", ""} << QVariantMap{} << -1;
        auto* answer = new QDBusPendingCallWatcher{bus_.asyncCall(question), this};
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer, notification] {
            const QDBusPendingReply<uint> reply = *answer;
            if (reply.isValid()) shown_[reply.value()] = notification;
            answer->deleteLater();
        });
    }

    void hideAll() override {
        for (const auto& [number, notification] : std::exchange(shown_, {})) {
            auto wish = QDBusMessage::createMethodCall(service, servicePath, service, "CloseNotification");
            bus_.asyncCall(wish << number);
        }
    }

private Q_SLOTS:
    void opened(uint number, const QString&) {
        const auto notification = shown_.extract(number);
        if (notification.empty()) return;  // another program's
        returnTo(window_, notification.mapped());
    }

private:
    QWidget& window_;
    QDBusConnection bus_ = QDBusConnection::sessionBus();
    std::map<uint, Json> shown_;
};

}  // namespace

std::unique_ptr<Notifier> newNotifier(QWidget& window) {
    if (!QDBusConnection::sessionBus().isConnected()) return nullptr;
    return std::make_unique<DesktopNotifier>(window);
}

#include "notifier.moc"
