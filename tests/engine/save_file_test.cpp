#include "engine/save_file.h"

#include <gtest/gtest.h>
#include <QFile>
#include <QTemporaryDir>
#include <QThread>
#include <thread>

TEST(SaveFile, ReplacesAFileOnceNobodyReadsItAnyMore) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("Aïssatou/session");
    saveFile(path, "old");
    QFile reader{path};
    ASSERT_TRUE(reader.open(QFile::ReadOnly));
    const std::jthread scanner{[&reader] {
        QThread::msleep(50);
        reader.close();
    }};
    saveFile(path, "new");
    QFile file{path};
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "new");
    EXPECT_FALSE(trySaveFile(path + "/within", "")) << "a file is no folder";
}
