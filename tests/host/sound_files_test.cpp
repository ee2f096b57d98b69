#include "host/plugins/sound/sound_files.h"

#include <gmock/gmock.h>

#include "tests/host/tones.h"

TEST(SoundFiles, ReadBackWhatWasRecordedWhateverTheSizeOfItsPieces) {
    const QByteArray samples = tone(440, 24'000, 2.5);
    AacFile file{24'000, 1, 32'000};
    for (int start = 0, size = 2; start < samples.size(); start += size, size += 666)
        file.write(samples.mid(start, size));
    const QByteArray finished = file.finish();
    EXPECT_EQ(finished.mid(4, 8), "ftypM4A ");

    const QByteArray read = readSound(finished, 16'000);
    EXPECT_NEAR(read.size() / 2 / 16'000.0, 2.5, 0.1);
    EXPECT_NEAR(frequencyOf(read, 16'000), 440, 10);
}

TEST(SoundFiles, RefuseWhatIsNoSoundAndListsThatPointElsewhere) {
    for (const char* content :
         {"", "<html>", "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n/etc/passwd\n#EXT-X-ENDLIST\n"})
        EXPECT_THROW(readSound(content, 16'000), std::exception) << content;
}
