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
    const auto showFor = [=](const Json& arguments) {
        if (const auto delay = wholeNumber(jsonAt(arguments, "clockDelay"))) notifications->correctClock(*delay);
        if (notifications->showFor(wholeNumber(arguments.at("user")))) notifier->hideAll();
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
    tellApplication(notificationsEventsChannel, "opened", {{"location", jsonAt(notification, "location")}});
}
