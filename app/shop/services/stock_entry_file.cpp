#include "app/shop/services/stock_entry_file.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QLockFile>

#include "engine/save_file.h"

namespace {

constexpr int patience = 15'000;  // how long this window waits for another one, in milliseconds
// After this time the program that holds the lock has ended, even when the lock doesn't tell which one it was.
constexpr int longestChange = 1'000;

[[noreturn]] void fail(const QString& reason) {
    throw std::runtime_error{"Entrées en attente : " + reason.toStdString()};
}

struct Content {
    PendingStockEntries entries;
    bool isDamaged = false;

    void add(const Json& item) {
        try {
            entries.push_back(readRecord<PendingStockEntry>(item));
        } catch (const JsonFailure&) {
            isDamaged = true;
        }
    }
};

Content contentOf(const QString& path) {
    QFile file{path};
    if (!file.exists()) return {};
    if (!file.open(QFile::ReadOnly)) fail(file.errorString());
    const Json list = tryParseJson(file.readAll()).value_or(Json{});
    Content content{.isDamaged = !list.is_array()};
    if (list.is_array())
        for (const Json& item : list) content.add(item);
    return content;
}

void keepAside(const QString& path) {
    QString aside;
    for (int number = 1; QFile::exists(aside = QString{"%1.abime-%2"}.arg(path).arg(number));) ++number;
    if (!QFile::copy(path, aside)) fail("le fichier abîmé ne peut pas être gardé.");
}

// A program that is killed while it removes another one's lock leaves a file of its own, which would block everybody.
// An old one is removed.
bool lockInTime(QLockFile& lock) {
    if (isDiskFull(QFileInfo{lock.fileName()}.path())) return false;
    const QDeadlineTimer end{patience};
    while (!lock.tryLock(longestChange)) {
        if (end.hasExpired() || lock.error() != QLockFile::LockFailedError) return false;
        const QFileInfo left{lock.fileName() + ".rmlock"};
        if (left.lastModified().msecsTo(QDateTime::currentDateTime()) > longestChange) QFile::remove(left.filePath());
    }
    return true;
}

// Removes the files of programs that were killed while they wrote.
void removeHalfWritten(const QFileInfo& file) {
    const QStringList parts = file.dir().entryList({file.fileName() + ".??????"}, QDir::Files | QDir::Hidden);
    for (const QString& part : parts) QFile::remove(file.dir().filePath(part));
}

}  // namespace

PendingStockEntries StockEntryFile::read() const { return contentOf(path_).entries; }

bool StockEntryFile::repair() const {
    if (!contentOf(path_).isDamaged) return false;
    changeEntries([](PendingStockEntries&) {});
    return true;
}

PendingStockEntries StockEntryFile::changeEntries(
    const std::function<void(PendingStockEntries& entries)>& change) const {
    makePrivateFolder(QFileInfo{path_}.path());
    QLockFile lock{path_ + ".lock"};
    lock.setStaleLockTime(longestChange);
    if (!lockInTime(lock)) fail("le fichier est occupé, ou le disque plein.");
    auto [entries, isDamaged] = contentOf(path_);
    if (isDamaged) keepAside(path_);
    change(entries);
    removeHalfWritten(QFileInfo{path_});
    write(entries);
    return entries;
}

void StockEntryFile::write(const PendingStockEntries& entries) const {
    Json list = Json::array();
    for (const PendingStockEntry& entry : entries) list.push_back(bodyOf(entry));
    try {
        saveFile(path_, writeJson(list));
    } catch (const std::exception& failure) {
        fail(failure.what());
    }
}
