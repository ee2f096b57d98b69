/*
 * Checks on real folders that a failed save leaves the former content and that a folder made on
 * the way is closed to other users.
 */
#include "engine/save_file.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <QFileInfo>
#include <QTemporaryDir>

TEST(SaveFile, LeavesTheOldFileOnAFullDisk) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("session");
    saveFile(path, "old");
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // With a size limit of 0 no file can grow, much as on a full disk. The hard limit stays, so
    // the soft one can be raised again.
    const rlimit full{0, usual.rlim_max};
    // Passing the limit raises this signal, which by default ends the process. Ignored, it lets
    // the write fail with an error.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const bool isSaved = trySaveFile(path, "new");
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    EXPECT_FALSE(isSaved);
    QFile file{path};
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "old");
}

// Windows does so by itself: whatever lies in a user's folder is that user's.
TEST(SaveFile, KeepsNewFoldersForTheirUser) {
    const QTemporaryDir folder;
    saveFile(folder.filePath("Aïssatou/session"), "");
    constexpr auto ofOthers = QFile::ReadGroup | QFile::ReadOther | QFile::ExeGroup | QFile::ExeOther;
    EXPECT_FALSE(QFileInfo{folder.filePath("Aïssatou")}.permissions() & ofOthers);
}
