#include "app/core/valid_session.h"

#include <QCryptographicHash>
#include <QDebug>
#include <QDir>
#include <QSaveFile>

#include "app/core/app_settings.h"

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
    QDir{}.mkpath(supportFolder());
    QSaveFile file{filePath()};
    const bool isWritten = file.open(QSaveFile::WriteOnly) && file.write(mark) == mark.size() && file.commit();
    if (!isWritten) qDebug().noquote() << "Session valide non notée : " + file.errorString();
}

// Until one was ever noted, the key store has the say.
bool isValidSession(const QString& token) {
    const QByteArray mark = validSessionMark();
    return mark.isEmpty() || mark == markOf(token);
}

QByteArray validSessionMark() {
    QFile file{filePath()};
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray{};
}
