#include "engine/save_file.h"

#include <gmock/gmock.h>
#include <QFileInfo>
#include <QTemporaryDir>

// Windows does so by itself: whatever lies in a user's folder is that user's.
TEST(SaveFile, KeepsNewFoldersForTheirUser) {
    const QTemporaryDir folder;
    saveFile(folder.filePath("Aïssatou/session"), "");
    constexpr auto ofOthers = QFile::ReadGroup | QFile::ReadOther | QFile::ExeGroup | QFile::ExeOther;
    EXPECT_FALSE(QFileInfo{folder.filePath("Aïssatou")}.permissions() & ofOthers);
}
