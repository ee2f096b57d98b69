#include "host/plugins/file_manager.h"

#include <windows.h>

#include <shlobj.h>

#include <QDir>
#include <QFileInfo>

namespace {

struct FreePlace {
    void operator()(ITEMIDLIST* place) const { ILFree(place); }
};
using Place = std::unique_ptr<ITEMIDLIST, FreePlace>;

Place placeOf(const QString& path) {
    return Place{ILCreateFromPathW(reinterpret_cast<const wchar_t*>(QDir::toNativeSeparators(path).utf16()))};
}

}  // namespace

void showInFolder(QWidget&, const QStringList& paths, std::function<void(bool)> done) {
    std::vector<Place> files;
    std::vector<const ITEMIDLIST*> selected;
    for (const QString& path : paths) selected.push_back(files.emplace_back(placeOf(path)).get());
    const Place folder = placeOf(QFileInfo{paths.first()}.path());
    done(SUCCEEDED(SHOpenFolderAndSelectItems(folder.get(), uint(selected.size()), selected.data(), 0)));
}
