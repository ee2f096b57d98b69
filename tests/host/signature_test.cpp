/*
 * Holds isSignedBy to a single good program among many bad ones, which lie in the folder that the
 * macro SIGNED_PROGRAMS names. A Publisher pairs the expected name with the certificate file of
 * the authority that must vouch for it. The changed program is made on the spot, from a copy in a
 * temporary folder.
 */
#include "host/plugins/updates/signature.h"

#include <gtest/gtest.h>
#include <QFile>
#include <QTemporaryDir>

TEST(Signature, IsThePublishersOwnWholeValidAndVouchedFor) {
    const QString programs = SIGNED_PROGRAMS "/";
    const QTemporaryDir folder;
    const QString changed = folder.filePath("changed.exe");
    QFile::copy(programs + "publisher.exe", changed);
    QFile file{changed};
    file.open(QFile::ReadWrite);
    // One byte is overwritten in place: the size and the attached signature stay, but the content
    // no longer matches what was signed.
    file.seek(300);
    file.write("x");
    file.close();

    const Publisher tolvi{"Tolvi", programs + "authority.pem"};
    for (const auto& [program, isGood] : std::map<QString, bool>{{programs + "publisher.exe", true},
                                                                 {programs + "stranger.exe", false},
                                                                 {programs + "own_word.exe", false},
                                                                 {programs + "other_use.exe", false},
                                                                 {programs + "expired.exe", false},
                                                                 {programs + "unsigned.exe", false},
                                                                 {programs + "missing.exe", false},
                                                                 {changed, false}})
        EXPECT_EQ(isSignedBy(tolvi, program), isGood) << program.toStdString();
    // The same program passed above. Without the authority's file just the computer's own
    // authorities are left to vouch for it.
    EXPECT_FALSE(isSignedBy({"Tolvi"}, programs + "publisher.exe")) << "this computer doesn't know its authority";
}
