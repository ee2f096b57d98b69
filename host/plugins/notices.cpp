#include "host/plugins/notices.h"

#include <QDateTime>
#include <QDebug>
#include <QDir>
#include <QFileInfo>

#include "host/plugins/save_file.h"

namespace {

QDateTime timeOf(const Json& notice) {
    return QDateTime::fromString(jsonText(jsonAt(notice, "time")), Qt::ISODateWithMs).toLocalTime();
}

}  // namespace

Notices::Notices(QString file, std::function<void(const Json& notice)> show)
    : file_{std::move(file)}, show_{std::move(show)} {
    QFile kept{file_};
    if (kept.open(QFile::ReadOnly))
        for (const Json& notice : tryParseJson(kept.readAll()).value_or(Json::array()))
            if (jsonAt(notice, "id").is_number_integer()) waiting_[notice["id"].get<qint64>()] = notice;
    connect(&tick_, &QTimer::timeout, this, &Notices::showDue);
    tick_.start(30'000);
    QTimer::singleShot(0, this, &Notices::showDue);
}

void Notices::schedule(const Json& notice) {
    waiting_[notice.at("id").get<qint64>()] = notice;
    keep();
    showDue();
}

void Notices::cancel(qint64 id) {
    if (waiting_.erase(id)) keep();
}

void Notices::showDue() {
    const QDateTime now = QDateTime::currentDateTime();
    const auto isDue = [&now](const auto& entry) { return !(timeOf(entry.second) > now); };
    std::vector<Json> due;
    for (const auto& entry : waiting_)
        if (isDue(entry)) due.push_back(entry.second);
    if (due.empty()) return;
    std::erase_if(waiting_, isDue);
    try {
        keep();
    } catch (const std::exception& failure) {  // a full disk: the notices show all the same
        qDebug().noquote() << "Notifications non enregistrées :" << failure.what();
    }
    for (const Json& notice : due)
        if (timeOf(notice).date() == now.date()) show_(notice);
}

// Without a file they still show in this run.
void Notices::keep() const {
    Json all = Json::array();
    for (const auto& [id, notice] : waiting_) all.push_back(notice);
    QDir{}.mkpath(QFileInfo{file_}.path());
    try {
        saveFile(file_, writeJson(all));
    } catch (const std::exception& failure) {
        qWarning() << "Rappels non gardés :" << failure.what();
    }
}
