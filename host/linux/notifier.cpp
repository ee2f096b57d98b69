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

    void show(const Json& notice) override {
        auto question = QDBusMessage::createMethodCall(service, servicePath, service, "Notify");
        question << "Tolvi" << 0u << "" << jsonText(jsonAt(notice, "title")) << jsonText(jsonAt(notice, "text"))
                 << QStringList{"default", ""} << QVariantMap{} << -1;
        auto* answer = new QDBusPendingCallWatcher{bus_.asyncCall(question), this};
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer, notice] {
            const QDBusPendingReply<uint> reply = *answer;
            if (reply.isValid()) shown_[reply.value()] = notice;
            answer->deleteLater();
        });
    }

    void hideAll() override {
        for (const auto& [number, notice] : std::exchange(shown_, {})) {
            auto wish = QDBusMessage::createMethodCall(service, servicePath, service, "CloseNotification");
            bus_.asyncCall(wish << number);
        }
    }

private Q_SLOTS:
    void opened(uint number, const QString&) {
        const auto notice = shown_.extract(number);
        if (notice.empty()) return;  // another program's
        returnTo(window_, notice.mapped());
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
