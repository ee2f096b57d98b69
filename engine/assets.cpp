#include "engine/assets.h"

#include <QDirIterator>
#include <QFontDatabase>
#include <QResource>

void loadFonts() {
    static const bool areLoaded = [] {
        for (QDirIterator files{":/fonts", QDir::Files, QDirIterator::Subdirectories}; files.hasNext();) {
            const QResource file{files.next()};  // read where it lies: a copy of all would take longer than the rest
            QFontDatabase::addApplicationFontFromData(
                QByteArray::fromRawData(reinterpret_cast<const char*>(file.data()), file.size()));
        }
        return true;
    }();
    Q_UNUSED(areLoaded);
}
