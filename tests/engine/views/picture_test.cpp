/*
 * Fetches photos through a PictureSource and checks what is asked of the network, what is decoded
 * and what is shown meanwhile or on failure. SlowNetwork stands in for the network: a fetch waits
 * on a promise until the test answers it. The files are kept in a folder that belongs to the
 * SlowNetwork, so a second app over the same one behaves like a second start of the program. The
 * last test does without it and asks a local server.
 */
#include "engine/views/picture.h"

#include <gmock/gmock.h>

#include <QBuffer>
#include <QImageWriter>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QtEndian>
#include <QTest>

#include "engine/views/layout.h"
#include "engine/views/text.h"
#include "tests/support/test_app.h"

namespace {

QByteArray photoFile(QSize size, const QColor& color) {
    QImage image{size, QImage::Format_RGB32};
    image.fill(color);
    QByteArray bytes;
    QBuffer buffer{&bytes};
    image.save(&buffer, "PNG");
    return bytes;
}

// A few bytes that say they are a photo of that size.
QByteArray overstatedPhoto(quint16 width, quint16 height, bool isProgressive) {
    QImage image{64, 64, QImage::Format_RGB32};
    image.fill(Qt::red);
    QByteArray bytes;
    QBuffer buffer{&bytes};
    QImageWriter writer{&buffer, "JPG"};
    writer.setProgressiveScanWrite(isProgressive);
    writer.write(image);
    // Finds the frame header, whose marker differs between the two kinds of JPEG. After two bytes
    // of marker, two of length and one of precision come the height and the width, big-endian, so
    // at 5 and 7.
    const qsizetype frame = bytes.indexOf(isProgressive ? "\xFF\xC2" : "\xFF\xC0");
    qToBigEndian(height, bytes.data() + frame + 5);
    qToBigEndian(width, bytes.data() + frame + 7);
    return bytes;
}

// A network that answers when told to.
struct SlowNetwork {
    // The promise is made by whichever comes first, the fetch or the answer, so a test may answer
    // before anything is asked.
    std::map<QString, Promise<QByteArray>> answers;
    QStringList asked;
    QTemporaryDir folder;

    static Task<QByteArray> wait(Promise<QByteArray> answer) { co_return co_await answer; }
    // The source made here refers back to this object, which must therefore outlive the app: the
    // tests declare the network first.
    Providers providers() {
        Providers providers;
        providers.replace(pictureSourceProvider, [this](Ref&) {
            const auto fetch = [this](const QUrl& address) {
                asked << address.toString();
                return wait(answers[address.toString()]);
            };
            return std::make_shared<PictureSource>(fetch, folder.path());
        });
        return providers;
    }
    void answer(const QString& address, const QByteArray& bytes) { answers[address].resolve(bytes); }
};

View photo(const QString& address, double size = 40) {
    return Box{.width = size,
               .height = size,
               .child = Picture{.address = address, .placeholder = Text{"AD"}, .failure = Text{"illisible"}}};
}

const QString awa = "https://photos.test/awa.png", moussa = "https://photos.test/moussa.png";

}  // namespace

TEST(Picture, IsFetchedOnceAndEasesInOverItsPlaceholder) {
    ManualClock clock;
    SlowNetwork network;
    const auto waitForPhoto = [](TestApp& app) {
        const auto& source = app.providers().read(pictureSourceProvider);
        return app.waitUntil([&] { return !source->cached({awa, {40, 40}}).isNull(); });
    };
    {
        TestApp app{Aligned{0, 0, Row{.children = {photo(awa), photo(awa)}}}, network.providers()};
        EXPECT_TRUE(app.waitUntil([&] { return !network.asked.empty(); }));
        // A point in the second of the two photos, which covers 40 to 80 across. One fetch has to
        // serve both.
        const QColor before = app.picture().pixelColor(70, 35);
        network.answer(awa, photoFile({400, 200}, Qt::red));
        EXPECT_TRUE(waitForPhoto(app));
        // The photo has been decoded, but the clock hasn't moved, so nothing of it may be seen
        // yet.
        EXPECT_EQ(app.picture().pixelColor(70, 35), before);
        EXPECT_TRUE(app.shows("AD"));
        clock.advance(520ms);
        EXPECT_TRUE(app.hides("AD"));
        clock.advance(520ms);
        EXPECT_EQ(app.picture().pixelColor(70, 35), QColor{Qt::red});
    }
    // The next start finds it on the disk.
    TestApp app{Aligned{0, 0, photo(awa)}, network.providers()};
    EXPECT_TRUE(waitForPhoto(app));
    EXPECT_EQ(network.asked, QStringList{awa});

    app.providers().read(pictureSourceProvider)->forget();
    // Waits, since the folder may be emptied a little after forget has returned.
    EXPECT_TRUE(QTest::qWaitFor([&] { return QDir{network.folder.path()}.isEmpty(); })) << "nor do others find it";
}

TEST(Picture, ALateAnswerOrARuinedFileShowsNoWrongPhoto) {
    SlowNetwork network;
    TestApp app{Aligned{0, 0, photo(awa)}, network.providers()};
    EXPECT_TRUE(app.waitUntil([&] { return network.asked.size() == 1; }));
    app.show(Aligned{0, 0, photo(moussa)});
    // Answers the first address when the view already wants the second. Its photo must not appear;
    // the second gets a page instead of a photo and counts as a failure.
    network.answer(awa, photoFile({40, 40}, Qt::red));
    network.answer(moussa, "<html>Connectez-vous au Wi-Fi</html>");
    EXPECT_TRUE(app.shows("illisible"));
    app.show(Aligned{0, 0, photo("")});
    EXPECT_TRUE(app.shows("illisible"));
    // The empty address has failed without a request.
    EXPECT_EQ(network.asked, (QStringList{awa, moussa}));
}

TEST(Picture, DecodesNoMoreThanItsUseNeeds) {
    SlowNetwork network;
    const auto source = network.providers().read(pictureSourceProvider);
    // The file is 400 by 200. To fill 100 by 100 it is halved to 200 by 100, to fit in it becomes
    // 100 by 50, and for 900 by 900 it keeps its size, as it isn't enlarged.
    const std::tuple<QSize, bool, QSize> cases[] = {
        {{100, 100}, true, {200, 100}}, {{100, 100}, false, {100, 50}}, {{900, 900}, true, {400, 200}}};
    network.answer(awa, photoFile({400, 200}, Qt::red));
    for (const auto& [pixels, fills, size] : cases) {
        const Promise<QSize> answer;
        // Kept in a variable, so that the request lives until its answer is there.
        const auto request =
            source->request({awa, pixels, fills}, [&](const QImage& image) { answer.resolve(image.size()); });
        TestApp app{nullptr};
        // Stops the test if no answer comes, because the next line reads the promise directly and
        // needs it settled.
        ASSERT_TRUE(app.waitUntil([&] { return answer.isSettled(); }));
        EXPECT_EQ(answer.await_resume(), size);
    }
}

TEST(Picture, OneThatWouldFillTheMemoryIsFetchedOnceAndNotDecoded) {
    SlowNetwork network;
    // At four bytes a pixel this would take 14.4 GB, the next one 400 MB, though the files
    // themselves are tiny.
    network.answer(awa, overstatedPhoto(60'000, 60'000, false));
    network.answer(moussa, overstatedPhoto(10'000, 10'000, true));  // all of it is held while it is decoded
    // The second round has a new source over the same folder. It must know the files from there,
    // as each address may be asked for once.
    for (int opening = 0; opening < 2; ++opening) {
        TestApp app{Aligned{0, 0, photo(awa)}, network.providers()};
        EXPECT_TRUE(app.shows("illisible"));
        app.show(Aligned{0, 0, photo(moussa)});
        EXPECT_TRUE(app.hides("AD"));
        EXPECT_TRUE(app.shows("illisible"));
    }
    EXPECT_EQ(network.asked, (QStringList{awa, moussa}));
}

TEST(Picture, EndlessFilesAreGivenUp) {
    QTcpServer server;
    server.listen(QHostAddress::LocalHost);
    QObject::connect(&server, &QTcpServer::newConnection, [&] {
        // Announces three billion bytes, sends a few and leaves the connection open. A reader that
        // waited for the end would never show the failure.
        server.nextPendingConnection()->write("HTTP/1.1 200 OK\r\nContent-Length: 3000000000\r\n\r\nbegins like this");
    });
    TestApp app{Aligned{0, 0, photo(QString{"http://127.0.0.1:%1/photo.jpg"}.arg(server.serverPort()))}};
    EXPECT_TRUE(app.shows("illisible"));
}
