#include "host/plugins/scheduled_notifications.h"

#include <QDateTime>
#include <QDebug>
#include <QFile>

#include "engine/save_file.h"

namespace {

QDateTime timeOf(const Json& notification) {
    return QDateTime::fromString(jsonText(jsonAt(notification, "time")), Qt::ISODateWithMs).toUTC();
}

}  // namespace

ScheduledNotifications::ScheduledNotifications(QString file, std::function<void(const Json& notification)> show)
    : file_{std::move(file)}, show_{std::move(show)} {
    reread();
    connect(&tick_, &QTimer::timeout, this, &ScheduledNotifications::showDue);
    tick_.start(30'000);
}

void ScheduledNotifications::showFor(std::optional<qint64> user, Json shops) {
    user_ = user;
    shops_ = std::move(shops);
    reread();
    if (std::erase_if(waiting_, [this](const auto& entry) { return !isOwn(entry.second); })) save();
    showDue();
}

void ScheduledNotifications::correctClock(qint64 delay) {
    reread();
    if (std::exchange(clockDelay_, delay) != delay) save();
}

bool ScheduledNotifications::isOwn(const Json& notification) const {
    const Json& shop = jsonAt(notification, "shop");
    const bool isOfShop = shop.is_null() || shops_.is_null() || std::ranges::find(shops_, shop) != shops_.end();
    return user_ && jsonAt(notification, "user") == *user_ && isOfShop;
}

void ScheduledNotifications::schedule(Json notification) {
    if (!user_) return;
    notification["user"] = *user_;
    reread();
    Json& known = waiting_[notification.at("id").get<qint64>()];
    if (known == notification) return;  // every list of debts schedules all its notifications again
    known = notification;
    save();
    showDue();
}

void ScheduledNotifications::cancel(qint64 id) {
    showDue();  // one whose time has just come is no longer scheduled again, but still shown
    if (waiting_.erase(id)) save();
}

void ScheduledNotifications::cancelAbout(const Json& about) {
    reread();
    if (std::erase_if(waiting_, [&](const auto& entry) { return jsonAt(entry.second, "about") == about; })) save();
}

void ScheduledNotifications::showDue() {
    reread();
    const QDateTime now = QDateTime::currentDateTimeUtc().addMSecs(clockDelay_);  // as Senegal has it
    const auto isDue = [&](const auto& entry) { return isOwn(entry.second) && !(timeOf(entry.second) > now); };
    std::vector<Json> due;
    for (const auto& entry : waiting_)
        if (isDue(entry)) due.push_back(entry.second);
    if (due.empty()) return;
    std::erase_if(waiting_, isDue);
    save();
    for (const Json& notification : due)
        if (timeOf(notification).date() == now.date()) show_(notification);
}

void ScheduledNotifications::reread() {
    QFile file{file_};
    const auto kept = isKept_ && file.open(QFile::ReadOnly) ? tryParseJson(file.readAll()) : std::nullopt;
    if (!kept) return;
    waiting_.clear();
    clockDelay_ = 0;
    for (const Json& notification : *kept) {
        if (jsonAt(notification, "id").is_number_integer()) waiting_[notification["id"].get<qint64>()] = notification;
        if (const auto delay = wholeNumber(jsonAt(notification, "clockDelay"))) clockDelay_ = *delay;
    }
}

void ScheduledNotifications::save() {
    Json all = Json::array();
    for (const auto& [id, notification] : waiting_) all.push_back(notification);
    if (clockDelay_ != 0) all.push_back({{"clockDelay", clockDelay_}});  // beside the notifications, without an id
    try {
        saveFile(file_, writeJson(all));
        isKept_ = true;
    } catch (const std::exception& failure) {
        isKept_ = false;
        qWarning() << "Rappels non gardés :" << failure.what();
    }
}
