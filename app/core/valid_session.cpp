#include "app/core/valid_session.h"

#include <QCryptographicHash>
#include <QDebug>
#include <QFile>

#include "app/core/app_settings.h"
#include "engine/save_file.h"

namespace {

constexpr auto nobody = "-";

QString filePath() { return supportFolder() + "/session"; }

QByteArray storedMark() {
    QFile file{filePath()};
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray{};
}

// Where the file can't be written, this run goes by a mark of its own, until another window has changed the file.
struct Unsaved {
    QByteArray mark, stored;
};
std::optional<Unsaved> unsaved;

QByteArray markOf(const QString& token) {
    if (token.isEmpty()) return nobody;
    return QCryptographicHash::hash(token.toUtf8(), QCryptographicHash::Sha256).toHex();
}

}  // namespace

void setValidSession(const QString& token) {
    const QByteArray mark = markOf(token);
    if (validSessionMark() == mark) return;
    unsaved.reset();
    try {
        saveFile(filePath(), mark);
    } catch (const std::exception& failure) {
        qDebug() << "Session valide non notée :" << failure.what();
        QFile::remove(filePath());  // or the next run would refuse the new one
        unsaved = {mark, storedMark()};
    }
}

// As long as no session was ever noted, the one in the key store counts.
bool isValidSession(const QString& token) {
    const QByteArray mark = validSessionMark();
    return mark.isEmpty() || mark == markOf(token);
}

QByteArray validSessionMark() {
    const QByteArray stored = storedMark();
    return unsaved && unsaved->stored == stored ? unsaved->mark : stored;
}
