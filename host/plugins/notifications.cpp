#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QStandardPaths>
#include <QWidget>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/notices.h"
#include "host/plugins/plugins.h"

namespace {

constexpr auto service = "org.freedesktop.Notifications";
constexpr auto servicePath = "/org/freedesktop/Notifications";

// Shows notices through the desktop. A click on one leads back into the program.
class DesktopNotifier : public QObject {
    Q_OBJECT

public:
    explicit DesktopNotifier(QWidget& window) : window_{window} {
        bus_.connect(service, servicePath, service, "ActionInvoked", this, SLOT(opened(uint, QString)));
    }

    void show(const Json& notice) {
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

    void hideAll() {
        for (const auto& [number, notice] : std::exchange(shown_, {})) {
            auto wish = QDBusMessage::createMethodCall(service, servicePath, service, "CloseNotification");
            bus_.asyncCall(wish << number);
        }
    }

private Q_SLOTS:
    void opened(uint number, const QString&) {
        const auto notice = shown_.extract(number);
        if (notice.empty()) return;  // another program's
        window_.raise();
        window_.activateWindow();
        tellApplication(notificationsEventsChannel, "opened", {{"location", jsonAt(notice.mapped(), "location")}});
    }

private:
    QWidget& window_;
    QDBusConnection bus_ = QDBusConnection::sessionBus();
    std::map<uint, Json> shown_;
};

}  // namespace

void answerNotifications(QWidget& window) {
    if (!QDBusConnection::sessionBus().isConnected()) return answerMethods(notificationsChannel, {});
    auto notifier = std::make_shared<DesktopNotifier>(window);
    const QString file = QStandardPaths::writableLocation(QStandardPaths::AppDataLocation) + "/notifications.json";
    auto notices = std::make_shared<Notices>(file, [notifier](const Json& notice) { notifier->show(notice); });
    const auto showFor = [=](const Json& arguments) {
        if (notices->showFor(wholeNumber(arguments.at("user")))) notifier->hideAll();
    };
    answerMethods(notificationsChannel,
                  {{"showFor", showFor},
                   {"schedule", [notices](const Json& notice) { notices->schedule(notice); }},
                   {"cancel", [notices](const Json& notice) { notices->cancel(notice.at("id").get<qint64>()); }}});
}

#include "notifications.moc"
