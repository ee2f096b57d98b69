#include <QStandardPaths>
#include <QWidget>

#include "engine/channels/channel_names.h"
#include "host/main_window.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/notifier.h"
#include "host/plugins/plugins.h"
#include "host/plugins/scheduled_notifications.h"

void answerNotifications(QWidget& window) {
    const std::shared_ptr<Notifier> notifier = newNotifier(window);
    if (!notifier) return answerMethods(notificationsChannel, {});
    const QString file = QStandardPaths::writableLocation(QStandardPaths::AppDataLocation) + "/notifications.json";
    auto notifications = std::make_shared<ScheduledNotifications>(
        file, [notifier](const Json& notification) { notifier->show(notification); });
    const auto showFor = [=, last = std::make_shared<std::optional<qint64>>()](const Json& arguments) {
        if (const auto delay = wholeNumber(jsonAt(arguments, "clockDelay"))) notifications->correctClock(*delay);
        const auto user = wholeNumber(arguments.at("user"));
        if (std::exchange(*last, user) != user) notifier->hideAll();
        notifications->showFor(user, jsonAt(arguments, "shops"));
    };
    answerMethods(
        notificationsChannel,
        {{"showFor", showFor},
         {"schedule", [notifications](const Json& notification) { notifications->schedule(notification); }},
         {"cancel",
          [notifications](const Json& notification) { notifications->cancel(notification.at("id").get<qint64>()); }},
         {"cancelAbout",
          [notifications](const Json& notification) { notifications->cancelAbout(notification.at("about")); }}});
}

void returnTo(QWidget& window, const Json& notification) {
    bringForward(window);
    tellApplication(notificationsEventsChannel, "opened", notification);
}
