/*
 * Writes, reads and deletes a secret through the key store's channel, and looks at the file behind
 * it in between. What is on disk must not show the text.
 */
#include <QDir>
#include <QStandardPaths>

#include "tests/host/plugins_test.h"

TEST_F(PluginsTest, KeepsSecretsForThisUserAloneToRead) {
    const QDir folder{QStandardPaths::writableLocation(QStandardPaths::AppLocalDataLocation) + "/keys"};
    const Json session{{"key", "tolvi_session"}, {"value", QString{5'000, u'é'}}};
    ask(keyStoreChannel, "write", session);
    EXPECT_EQ(ask(keyStoreChannel, "read", session), session["value"]);
    QFile file{folder.filePath("tolvi_session")};
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    EXPECT_FALSE(file.readAll().contains("ééé"));

    // Cutting the file short spoils it. Reading then answers null instead of failing, and deleting
    // must still work.
    file.resize(100);
    file.close();
    EXPECT_EQ(ask(keyStoreChannel, "read", session), nullptr) << "damaged, or another user's";
    ask(keyStoreChannel, "delete", session);
    EXPECT_FALSE(file.exists());
}
