#include "engine/assets.h"

#include <QDirIterator>
#include <QFontDatabase>

void useAssets() {
    static const bool areFontsKnown = [] {
        for (QDirIterator files{":/fonts", {"*.ttf"}, QDir::Files, QDirIterator::Subdirectories}; files.hasNext();)
            QFontDatabase::addApplicationFont(files.next());
        return true;
    }();
    Q_UNUSED(areFontsKnown);
}
