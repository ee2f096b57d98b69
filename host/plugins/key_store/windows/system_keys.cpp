#include "host/plugins/key_store/system_keys.h"

#include <windows.h>

#include <dpapi.h>

#include <QDir>
#include <QStandardPaths>

#include "engine/save_file.h"

// Each key has a file that only this user of Windows can read. Windows' own list of passwords takes short texts only.

namespace {

QString fileOf(const QString& key) {
    const QDir folder{QStandardPaths::writableLocation(QStandardPaths::AppLocalDataLocation) + "/keys"};
    folder.mkpath(".");
    return folder.filePath(key);
}

// `convert` encrypts the bytes or decrypts them.
template <class Convert>
std::optional<QByteArray> converted(const QByteArray& bytes, Convert convert) {
    DATA_BLOB from{DWORD(bytes.size()), reinterpret_cast<BYTE*>(const_cast<char*>(bytes.data()))}, to{};
    if (!convert(&from, nullptr, nullptr, nullptr, nullptr, CRYPTPROTECT_UI_FORBIDDEN, &to)) return std::nullopt;
    const QByteArray result{reinterpret_cast<char*>(to.pbData), qsizetype(to.cbData)};
    LocalFree(to.pbData);
    return result;
}

}  // namespace

void readKey(const QString& key, std::function<void(bool, const std::optional<QString>&)> done) {
    QFile file{fileOf(key)};
    if (!file.open(QFile::ReadOnly)) return done(!file.exists(), {});
    const auto text = converted(file.readAll(), CryptUnprotectData);
    done(true, text ? std::optional{QString::fromUtf8(*text)}
                    : std::nullopt);  // one that another user encrypted counts as none
}

void writeKey(const QString& key, const std::optional<QString>& text, std::function<void(bool)> done) {
    if (!text) return done(QFile::remove(fileOf(key)) || !QFile::exists(fileOf(key)));
    const auto encrypted = converted(text->toUtf8(), CryptProtectData);
    try {
        if (encrypted) saveFile(fileOf(key), *encrypted);
        done(encrypted.has_value());
    } catch (const std::exception&) {
        done(false);
    }
}
