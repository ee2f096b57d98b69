#include "host/plugins/file_manager.h"

#include <windows.h>

#include <shlobj.h>

#include <QDir>
#include <QFileInfo>
#include <QWidget>

#include "host/plugins/channel_methods.h"

namespace {

struct FreeItem {
    void operator()(ITEMIDLIST* item) const { ILFree(item); }
};
using Item = std::unique_ptr<ITEMIDLIST, FreeItem>;

Item itemOf(const QString& path) {
    return Item{ILCreateFromPathW(reinterpret_cast<const wchar_t*>(QDir::toNativeSeparators(path).utf16()))};
}

bool show(const QStringList& paths) {
    const Item folder = itemOf(QFileInfo{paths.first()}.path());
    std::vector<Item> files;
    std::vector<const ITEMIDLIST*> selected;
    for (const QString& path : paths)
        if (Item file = itemOf(path)) selected.push_back(files.emplace_back(std::move(file)).get());
    return folder && SUCCEEDED(SHOpenFolderAndSelectItems(folder.get(), uint(selected.size()), selected.data(), 0));
}

}  // namespace

// Windows waits until the folder stands on the screen.
void showInFolder(QWidget& window, const QStringList& paths, std::function<void(bool)> done) {
    if (!window.isVisible()) return done(false);  // nobody would see the folder either
    const Reply shown{[done = std::move(done)](const Json& isShown, const auto&) { done(isShown == true); }};
    answerOffLoop(shown, [paths] {
        const HRESULT prepared = CoInitializeEx(nullptr, COINIT_APARTMENTTHREADED | COINIT_DISABLE_OLE1DDE);
        const bool isShown = show(paths);
        if (SUCCEEDED(prepared)) CoUninitialize();
        return isShown;
    });
}
