#include "host/plugins/notices.h"

#include <QDateTime>
#include <QDebug>
#include <QDir>
#include <QFileInfo>

#include "engine/save_file.h"

namespace {

QDateTime timeOf(const Json& notice) {
    return QDateTime::fromString(jsonText(jsonAt(notice, "time")), Qt::ISODateWithMs).toUTC();
}

}  // namespace

Notices::Notices(QString file, std::function<void(const Json& notice)> show)
    : file_{std::move(file)}, show_{std::move(show)} {
    reread();
    connect(&tick_, &QTimer::timeout, this, &Notices::showDue);
    tick_.start(30'000);
}

bool Notices::showFor(std::optional<qint64> user) {
    const bool isAnother = std::exchange(user_, user) != user;
    reread();
    if (std::erase_if(waiting_, [this](const auto& entry) { return !isOwn(entry.second); })) save();
    showDue();
    return isAnother;
}

void Notices::correctClock(qint64 delay) {
    reread();
    if (std::exchange(clockDelay_, delay) != delay) save();
}

bool Notices::isOwn(const Json& notice) const { return user_ && jsonAt(notice, "user") == *user_; }

void Notices::schedule(Json notice) {
    if (!user_) return;
    notice["user"] = *user_;
    reread();
    Json& known = waiting_[notice.at("id").get<qint64>()];
    if (known == notice) return;  // every list of debts schedules all its notices again
    known = notice;
    save();
    showDue();
}

void Notices::cancel(qint64 id) {
    reread();
    if (waiting_.erase(id)) save();
}

void Notices::cancelAbout(const Json& about) {
    reread();
    if (std::erase_if(waiting_, [&](const auto& entry) { return jsonAt(entry.second, "about") == about; })) save();
}

void Notices::showDue() {
    reread();
    const QDateTime now = QDateTime::currentDateTimeUtc().addMSecs(clockDelay_);  // as Senegal has it
    const auto isDue = [&](const auto& entry) { return isOwn(entry.second) && !(timeOf(entry.second) > now); };
    std::vector<Json> due;
    for (const auto& entry : waiting_)
        if (isDue(entry)) due.push_back(entry.second);
    if (due.empty()) return;
    std::erase_if(waiting_, isDue);
    save();
    for (const Json& notice : due)
        if (timeOf(notice).date() == now.date()) show_(notice);
}

void Notices::reread() {
    QFile file{file_};
    const auto kept = isKept_ && file.open(QFile::ReadOnly) ? tryParseJson(file.readAll()) : std::nullopt;
    if (!kept) return;
    waiting_.clear();
    clockDelay_ = 0;
    for (const Json& notice : *kept) {
        if (jsonAt(notice, "id").is_number_integer()) waiting_[notice["id"].get<qint64>()] = notice;
        if (const auto delay = wholeNumber(jsonAt(notice, "clockDelay"))) clockDelay_ = *delay;
    }
}

void Notices::save() {
    Json all = Json::array();
    for (const auto& [id, notice] : waiting_) all.push_back(notice);
    if (clockDelay_ != 0) all.push_back({{"clockDelay", clockDelay_}});  // beside the notices, without an id
    try {
        saveFile(file_, writeJson(all));
        isKept_ = true;
    } catch (const std::exception& failure) {
        isKept_ = false;
        qWarning() << "Rappels non gardés :" << failure.what();
    }
}
