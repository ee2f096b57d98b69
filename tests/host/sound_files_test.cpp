#include "host/plugins/sound/sound_files.h"

#include <gmock/gmock.h>
#include <QFile>
#include <QTemporaryDir>

#include "tests/host/tones.h"

TEST(SoundFiles, ReadBackWhatWasRecordedWhateverTheSizeOfItsPieces) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("vocal.m4a");
    const QByteArray samples = tone(440, 24'000, 2.5);
    AacFile file{path, 24'000, 1, 32'000};
    for (int start = 0, size = 2; start < samples.size(); start += size, size += 666)
        file.write(samples.mid(start, size));
    file.finish();

    const QByteArray read = readSound(path, 16'000);
    EXPECT_NEAR(read.size() / 2 / 16'000.0, 2.5, 0.1);
    EXPECT_NEAR(frequencyOf(read, 16'000), 440, 10);
}

TEST(SoundFiles, RefuseWhatIsNoSoundAndListsThatPointElsewhere) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("vocal.m4a");
    for (const char* content :
         {"", "<html>", "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n/etc/passwd\n#EXT-X-ENDLIST\n"}) {
        QFile file{path};
        file.open(QFile::WriteOnly);
        file.write(content);
        file.close();
        EXPECT_THROW(readSound(path, 16'000), std::exception) << content;
    }
    EXPECT_THROW((AacFile{folder.filePath("missing/vocal.m4a"), 24'000, 1, 32'000}), std::exception);
}
