#include <QStandardPaths>
#include <QWidget>

#include "engine/channels/channel_names.h"
#include "host/main_window.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/notices.h"
#include "host/plugins/notifier.h"
#include "host/plugins/plugins.h"

void answerNotifications(QWidget& window) {
    const std::shared_ptr<Notifier> notifier = newNotifier(window);
    if (!notifier) return answerMethods(notificationsChannel, {});
    const QString file = QStandardPaths::writableLocation(QStandardPaths::AppDataLocation) + "/notifications.json";
    auto notices = std::make_shared<Notices>(file, [notifier](const Json& notice) { notifier->show(notice); });
    const auto showFor = [=](const Json& arguments) {
        if (const auto delay = wholeNumber(jsonAt(arguments, "clockDelay"))) notices->correctClock(*delay);
        if (notices->showFor(wholeNumber(arguments.at("user")))) notifier->hideAll();
    };
    answerMethods(notificationsChannel,
                  {{"showFor", showFor},
                   {"schedule", [notices](const Json& notice) { notices->schedule(notice); }},
                   {"cancel", [notices](const Json& notice) { notices->cancel(notice.at("id").get<qint64>()); }},
                   {"cancelAbout", [notices](const Json& notice) { notices->cancelAbout(notice.at("about")); }}});
}

void returnTo(QWidget& window, const Json& notice) {
    bringForward(window);
    tellApplication(notificationsEventsChannel, "opened", {{"location", jsonAt(notice, "location")}});
}
