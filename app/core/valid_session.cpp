#include "app/core/valid_session.h"

#include <QCryptographicHash>
#include <QDebug>
#include <QFile>

#include "app/core/app_settings.h"
#include "engine/save_file.h"

namespace {

constexpr auto nobody = "-";

QString filePath() { return supportFolder() + "/session"; }

QByteArray markOf(const QString& token) {
    if (token.isEmpty()) return nobody;
    return QCryptographicHash::hash(token.toUtf8(), QCryptographicHash::Sha256).toHex();
}

}  // namespace

void setValidSession(const QString& token) {
    const QByteArray mark = markOf(token);
    if (validSessionMark() == mark) return;
    try {
        saveFile(filePath(), mark);
    } catch (const std::exception& failure) {
        qDebug() << "Session valide non notée :" << failure.what();
        QFile::remove(filePath());  // or it would refuse the new one
    }
}

// As long as no session was ever noted, the one in the key store counts.
bool isValidSession(const QString& token) {
    const QByteArray mark = validSessionMark();
    return mark.isEmpty() || mark == markOf(token);
}

QByteArray validSessionMark() {
    QFile file{filePath()};
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray{};
}
