/*
 * Checks that a save over a file still held open goes through once its reader lets go, that the
 * folder made on the way is closed to others, and that a path below a file is refused.
 */
#include "engine/save_file.h"

#include <gtest/gtest.h>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <thread>

TEST(SaveFile, ReplacesAFileOnceNobodyReadsItAnyMore) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("Aïssatou/session");
    saveFile(path, "old");
    QFile reader{path};
    ASSERT_TRUE(reader.open(QFile::ReadOnly));
    std::atomic<bool> isSaved = false;
    const std::jthread scanner{[&] {  // reads until a first attempt has failed, where that stands in the way
        // A second file beside the session means that a save is under way; back to one, that this
        // attempt is over.
        const auto isAtWork = [&folder] { return QDir{folder.filePath("Aïssatou")}.entryList(QDir::Files).size() > 1; };
        while (!isSaved && !isAtWork()) std::this_thread::yield();
        while (!isSaved && isAtWork()) std::this_thread::yield();
        reader.close();
    }};
    saveFile(path, "new");
    // Lets the scanner out of its loops where no attempt had to fail, or joining it would never
    // end.
    isSaved = true;
    QFile file{path};
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "new");
    constexpr auto byOthers = QFile::ReadGroup | QFile::ExeGroup | QFile::ReadOther | QFile::ExeOther;
    const bool isOnWindows = QSysInfo::kernelType() == u"winnt";  // which tells no such rights
    EXPECT_TRUE(isOnWindows || !(QFile::permissions(folder.filePath("Aïssatou")) & byOthers));
    EXPECT_FALSE(trySaveFile(path + "/within", "")) << "a file is no folder";
}
