#include "engine/save_file.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QFileInfo>
#include <QLockFile>
#include <QSaveFile>
#include <QStorageInfo>
#include <QThread>
#include <stdexcept>

// Not every system replaces a file that somebody reads, be it the search index or a virus scanner.
constexpr int patience = 500;  // milliseconds

void saveFile(const QString& path, const QByteArray& content) {
    makePrivateFolder(QFileInfo{path}.path());
    for (const QDeadlineTimer end{patience};; QThread::msleep(10)) {
        QSaveFile file{path};
        // A commit doesn't tell what didn't fit on the disk.
        const bool isWritten = file.open(QSaveFile::WriteOnly) && file.write(content) == content.size() && file.flush();
        if (isWritten && file.commit()) return;
        if (!isWritten || end.hasExpired()) throw std::runtime_error{file.errorString().toStdString()};
    }
}

bool makePrivateFolder(const QString& path) {
    constexpr auto forUser = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    const QFileInfo folder{path};
    if (folder.isDir()) return true;
    if (folder.path() == path) return false;  // a drive that was taken out lies in no other folder
    const bool isMade = makePrivateFolder(folder.path()) && QDir{}.mkdir(path, forUser);
    return isMade || QFileInfo{path}.isDir();  // another thread may have been quicker
}

bool trySaveFile(const QString& path, const QByteArray& content) {
    try {
        saveFile(path, content);
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

bool isDiskFull(const QString& folder) {
    constexpr qint64 nothing = 1'000'000;
    const QStorageInfo disk{folder};
    return disk.isValid() && disk.bytesAvailable() < nothing;
}

std::shared_ptr<QLockFile> lockFile(const QString& path) {
    const auto lock = std::make_shared<QLockFile>(path);
    const bool isTaken = !isDiskFull(QFileInfo{path}.path()) && !lock->tryLock(0);
    return isTaken && lock->error() == QLockFile::LockFailedError ? nullptr : lock;
}
