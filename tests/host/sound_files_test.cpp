/*
 * Records a tone to AAC and reads it back, then feeds readSound content that it must refuse.
 * Sounds are compared by length and pitch, not byte by byte, since AAC loses detail and the
 * reading is at another sample rate.
 */
#include "host/plugins/sound/sound_files.h"

#include <gmock/gmock.h>
#include <QDataStream>

#include "tests/host/tones.h"

TEST(SoundFiles, ReadBackWhatWasRecordedWhateverTheSizeOfItsPieces) {
    const QByteArray samples = tone(440, 24'000, 2.5);
    AacFile file{24'000, 1, 32'000};
    // Pieces grow from 2 bytes to 668, 1,334 and so on. They stay even, so no 16-bit sample is cut
    // in two.
    for (int start = 0, size = 2; start < samples.size(); start += size, size += 666)
        file.write(samples.mid(start, size));
    const QByteArray finished = file.finish();
    // An MP4 file starts with the four-byte length of its first box, then the box's type and its
    // brand.
    EXPECT_EQ(finished.mid(4, 8), "ftypM4A ");

    const QByteArray read = readSound(finished, 16'000);
    EXPECT_NEAR(read.size() / 2 / 16'000.0, 2.5, 0.1);
    EXPECT_NEAR(frequencyOf(read, 16'000), 440, 10);
}

// A small file may claim to be heard for hours.
TEST(SoundFiles, RefuseWhatWouldFillTheMemory) {
    // At one byte a sample, 20,000 bytes at 1 Hz last 20,000 seconds. Read at 24,000 Hz in 16 bits
    // they would take 960 MB. The second pair makes 3,750 seconds, or 180 MB.
    for (const auto& [rate, bytes] : {std::pair{1, 20'000}, {4'000, 15'000'000}}) {
        QByteArray file;
        QDataStream stream{&file, QDataStream::WriteOnly};
        stream.setByteOrder(QDataStream::LittleEndian);
        stream.writeRawData("RIFF", 4);
        // RIFF counts what follows its first 8 bytes: 4 for "WAVE", 24 for the format and 8 for
        // the data's header make 36.
        stream << quint32(bytes + 36);
        stream.writeRawData("WAVEfmt ", 8);
        stream << quint32{16} << quint16{1} << quint16{1} << quint32(rate) << quint32(rate) << quint16{1} << quint16{8};
        stream.writeRawData("data", 4);
        stream << quint32(bytes);
        EXPECT_THROW(readSound(file + QByteArray(bytes, 'a'), 24'000), std::exception) << rate;
    }
}

TEST(SoundFiles, RefuseWhatIsNoSoundAndListsThatPointElsewhere) {
    for (const char* content :
         {"", "<html>", "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n/etc/passwd\n#EXT-X-ENDLIST\n"})
        EXPECT_THROW(readSound(content, 16'000), std::exception) << content;
}
