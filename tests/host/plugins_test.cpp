/*
 * Calls the window's plugins through their channels and checks the answers against real dialogs,
 * menus, files, PDF documents and sound. Where a call opens a dialog or a menu, the function
 * passed to `ask` plays the user before `ask` waits for the answer. `OtherProgram` catches
 * addresses that would start other programs, and `SoundServer` gives sound a place to go. Both
 * work for as long as the test's variable lives, so they are made before the calls that need them.
 */
#include "tests/host/plugins_test.h"

#include <QBuffer>
#include <QClipboard>
#include <QDesktopServices>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPdfWriter>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>

#include "host/plugins/sound/sound_files.h"
#include "tests/host/tones.h"

namespace {

// A file that cannot be opened gives the text "missing", so a comparison can tell it from an empty
// file.
QByteArray readFile(const QString& path) {
    QFile file{path};
    return file.open(QFile::ReadOnly) ? file.readAll() : "missing";
}

// Two A4 pages; the second is black in its lower half.
QByteArray twoPages(const QPageSize& paper = QPageSize{QPageSize::A4}) {
    QBuffer buffer;
    buffer.open(QBuffer::WriteOnly);
    QPdfWriter writer{&buffer};
    writer.setPageSize(paper);
    // Without margins the writer's width and height are those of the whole paper, so the black
    // area reaches its edges.
    writer.setPageMargins({});
    QPainter painter{&writer};
    // The painter begins on the first page, which stays blank; what follows goes to the second.
    writer.newPage();
    // The extra unit makes up for the halving of an odd height: with 7, the area starts at 3 and
    // needs 4 to reach the end, not 3.
    painter.fillRect(0, writer.height() / 2, writer.width(), writer.height() / 2 + 1, Qt::black);
    // The PDF is completed only when the painter ends, so this must come before the data is taken.
    painter.end();
    return buffer.data();
}

// Takes the addresses that are handed to other programs. Whoever hands one over waits, on any thread.
class OtherProgram : public QObject {
    Q_OBJECT
public:
    explicit OtherProgram(QStringList schemes) : schemes_{std::move(schemes)} {
        for (const QString& scheme : schemes_) QDesktopServices::setUrlHandler(scheme, this, "open");
    }
    // Qt keeps its handlers for the whole process, so they must go with this object or a later
    // address would be sent to it.
    ~OtherProgram() override {
        for (const QString& scheme : schemes_) QDesktopServices::unsetUrlHandler(scheme);
    }
    // Qt finds this method by the name given to `setUrlHandler`, so it must stay invokable and
    // keep its name and argument.
    Q_INVOKABLE void open(const QUrl& address) { opened = address; }

    QUrl opened;

private:
    const QStringList schemes_;
};

// Under Wine, whoever runs the tests starts it.
class SoundServer {
public:
    SoundServer() {
        if (QSysInfo::kernelType() == "winnt") return;
        const QString socket = folder_.filePath("sound");
        server_.start("bash", {QFINDTESTDATA("sound_server.sh"), socket});
        // The server can be reached once its socket exists; only then are later sound calls
        // pointed at it.
        EXPECT_TRUE(QTest::qWaitFor([&] { return QFile::exists(socket); }));
        qputenv("PULSE_SERVER", "unix:" + socket.toUtf8());
    }
    ~SoundServer() {
        server_.kill();
        // Waits for the end, so that the process is gone before the folder with its socket is
        // removed.
        server_.waitForFinished();
    }

private:
    const QTemporaryDir folder_;
    QProcess server_;
};

}  // namespace

TEST_F(PluginsTest, TheSmallestWindowFitsTheScreen) {
    // The width asked for is more than the screen has and is cut to one less than what is
    // available; the height fits and stays.
    ask(windowChannel, "setMinimumSize", {{"width", 100'000}, {"height", 600}});
    EXPECT_EQ(window.minimumSize(), QSize(window.screen()->availableSize().width() - 1, 600));
}

TEST_F(PluginsTest, ChoosesFilesInADialogAndNoneWhenItIsCancelled) {
    const QTemporaryDir folder;
    const QString photo = folder.filePath("photo.png");
    QFile{photo}.open(QFile::WriteOnly);
    const QDir documents{QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation)};
    documents.mkpath(".");
    Json images{{"kind", "photos"},
                {"title", "Choisir une photo"},
                {"filters", {{{"name", "Images"}, {"extensions", {"png", "jpg"}}}}},
                {"several", true}};
    // Takes the newest, as an earlier dialog may still be a child of the window while it waits to
    // be deleted.
    const auto dialog = [this] { return window.findChildren<QFileDialog*>().last(); };
    // `accept` is protected in QFileDialog but public in QDialog, so it is called through the
    // base.
    const auto accept = [&] { static_cast<QDialog*>(dialog())->accept(); };

    EXPECT_EQ(ask(filesChannel, "open", images, [&] { dialog()->reject(); }), Json::array());
    EXPECT_EQ(ask(filesChannel, "open", images,
                  [&] {
                      EXPECT_EQ(dialog()->nameFilters(), QStringList{"Images (*.png *.jpg)"});
                      dialog()->setDirectory(folder.path());
                      dialog()->selectFile(photo);
                      accept();
                  }),
              Json::array({photo}));
    // Opens a dialog only to see where it starts. The folder is remembered by kind: photos start
    // where the last one was chosen, while documents, of which none was chosen yet, start in the
    // user's documents folder.
    const auto folderFor = [&](const char* kind) {
        images["kind"] = kind;
        QString opened;
        ask(filesChannel, "open", images, [&] {
            opened = dialog()->directory().path();
            dialog()->reject();
        });
        return opened;
    };
    EXPECT_EQ(folderFor("photos"), folder.path()) << "where the last one was chosen";
    EXPECT_EQ(folderFor("documents"), documents.path());
}

TEST_F(PluginsTest, OpensOnlyAddressesOfTheWebTelephonesAndMail) {
    // The refused schemes have a handler too: if one got through, it would end here and answer
    // true instead of starting a real program.
    const OtherProgram other{{"https", "http", "tel", "mailto", "file", "javascript"}};
    const std::vector<std::pair<QString, bool>> cases{{"https://tolvi.invalid/annonces/7", true},
                                                      {"tel:+221770000000", true},
                                                      {"file:///etc/passwd", false},
                                                      {"javascript:alert(1)", false},
                                                      {"/etc/passwd", false},
                                                      {"", false}};
    for (const auto& [address, isOpened] : cases)
        EXPECT_EQ(ask(linksChannel, "open", {{"address", address}}), isOpened) << address.toStdString();
}

TEST_F(PluginsTest, SavesSharedFilesAmongTheDownloadsUnderASafeName) {
    // Catches the file addresses that sharing hands over, so that no real file manager opens.
    const OtherProgram fileManager{{"file"}};
    const auto share = [this](const char* name, const QByteArray& content) {
        return ask(sharingChannel, "share", {{"files", {{{"name", name}, {"content", content}}}}});
    };
    // The first dot and both slashes become dashes, so `../FAC/12.pdf` is saved as `-.-FAC-12.pdf`
    // and cannot leave the folder.
    EXPECT_EQ(share("../FAC/12.pdf", "first"), true);
    // The same content under the same name takes no new number; otherwise the third call would get
    // (3) and not (2).
    EXPECT_EQ(share("../FAC/12.pdf", "first"), true);
    EXPECT_EQ(share("../FAC/12.pdf", "second"), true);
    QDir downloads{QDir::home().filePath("Downloads")};
    for (const auto& [name, content] :
         std::map<QString, QByteArray>{{"-.-FAC-12.pdf", "first"}, {"-.-FAC-12 (2).pdf", "second"}}) {
        EXPECT_EQ(readFile(downloads.filePath(name)), content);
        // These files lie in the home folder, not in a temporary one, so the test takes them away
        // itself.
        downloads.remove(name);
    }
}

TEST_F(PluginsTest, OffersATextToOtherProgramsOrTheClipboard) {
    // Finds the entry by its label and confirms it with Return. An empty label presses Escape,
    // which closes the menu without a choice and makes the answer false.
    const auto choose = [this](const QString& label) {
        return [this, label] {
            QMenu* menu = window.findChildren<QMenu*>().last();
            for (QAction* action : menu->actions())
                if (action->text() == label) menu->setActiveAction(action);
            QTest::keyClick(menu, label.isEmpty() ? Qt::Key_Escape : Qt::Key_Return);
        };
    };
    EXPECT_EQ(ask(sharingChannel, "share", {{"text", "Mon code"}}, choose("")), false);
    const OtherProgram mail{{"mailto"}};
    EXPECT_EQ(ask(sharingChannel, "share", {{"text", "Mon code"}}, choose("Envoyer par e-mail")), true);
    // The space must arrive as %20, since a plus sign does not stand for a space in a mailto
    // address.
    EXPECT_EQ(mail.opened, QUrl{"mailto:?body=Mon%20code"});
    EXPECT_EQ(ask(sharingChannel, "share", {{"text", "Mon code"}}, choose("Copier le texte")), true);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "Mon code");
}

TEST_F(PluginsTest, DrawsAndPrintsPdfDocuments) {
    const QByteArray document = twoPages();
    // Pages count from 0, so this is the second one. A4 measures 210 by 297 mm, so a width of 210
    // pixels must give a height of 297.
    const Json page = ask(printingChannel, "draw", {{"document", document}, {"page", 1}, {"width", 210}});
    EXPECT_EQ(page["pages"], 2);
    ASSERT_EQ(page["height"], 297);
    const auto pixels = page["pixels"].get<QByteArray>();
    // The image only points into `pixels`, which must outlive it. Rows are 210 times 4 bytes long,
    // without padding.
    const QImage image{reinterpret_cast<const uchar*>(pixels.data()), 210, 297, QImage::Format_RGB32};
    // The black half starts near row 148, so row 50 lies above it and row 250 below.
    EXPECT_EQ(image.pixelColor(100, 50), Qt::white);
    EXPECT_EQ(image.pixelColor(100, 250), Qt::black);
    EXPECT_EQ(ask(printingChannel, "draw", {{"document", QByteArray{"<html>"}}, {"page", 0}, {"width", 9}}),
              notPossible);
    // At a width of 1,440 the 10 points are enlarged 144 times, which would make the page
    // 2,016,000 pixels high and take over 11 GB at 4 bytes a pixel. The drawing must therefore
    // come out smaller than asked.
    const QByteArray ribbon = twoPages(QPageSize{{10, 14'000}, QPageSize::Point});
    const Json narrow = ask(printingChannel, "draw", {{"document", ribbon}, {"page", 0}, {"width", 1'440}});
    EXPECT_LT(narrow["pixels"].get<QByteArray>().size(), 100'000'000) << "or it would fill the memory";

    const QTemporaryDir folder;
    const Json job{{"name", "FAC-12"}, {"document", document}, {"folder", folder.path()}};
    const auto dialog = [this] {
        // The print dialog may open some time after the call, so it is waited for, unlike the file
        // dialog.
        EXPECT_TRUE(QTest::qWaitFor([this] { return !window.findChildren<QDialog*>().isEmpty(); }, 20'000));
        return window.findChildren<QDialog*>().last();
    };
    EXPECT_EQ(ask(printingChannel, "print", job, [&] { dialog()->reject(); }), false);
    // Deletes the rejected dialog now. Otherwise `dialog` would find it still there and return it
    // without waiting for the second one.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(ask(printingChannel, "print", job,
                  [&] {
                      dialog()->findChild<QLineEdit*>("filename")->setText(folder.filePath("copy.pdf"));
                      dialog()->accept();
                  }),
              true);
    // The copy is the same byte for byte, so the PDF is passed on as it is and not drawn anew.
    EXPECT_EQ(readFile(folder.filePath("copy.pdf")), document);
}

TEST_F(PluginsTest, OpensWhatItCannotDrawInAnotherProgramToPrintItThere) {
    const QTemporaryDir folder;
    // The document starts like a PDF but cannot be drawn. The folder `impression` does not exist
    // yet and has to be made before the file is saved there and its address handed over.
    const Json job{
        {"name", "FAC-12"}, {"document", QByteArray{"%PDF-, damaged"}}, {"folder", folder.filePath("impression")}};
    const OtherProgram other{{"file"}};
    EXPECT_EQ(ask(printingChannel, "print", job), true);
    EXPECT_EQ(readFile(other.opened.toLocalFile()), "%PDF-, damaged");
    EXPECT_EQ(QFileInfo{other.opened.toLocalFile()}.path(), folder.filePath("impression"));
}

TEST_F(PluginsTest, PlaysAndRecordsInTheDevicesOwnFormats) {
    const SoundServer server;
    // The tone is played from a file with 24,000 samples a second and must be heard again by a
    // recorder that asks for 16,000.
    AacFile file{24'000, 1, 64'000};
    file.write(tone(440, 24'000, 1));
    int levels = 0;
    answerChannel(recordingEventsChannel, [&](const QString&, const Json&, const Reply&) { ++levels; });
    bool isFinished = false;
    const Json recorder{{"recorder", "composer"}, {"sampleRate", 16'000}, {"channels", 1}}, player{{"player", "7"}};
    answerChannel(playingEventsChannel, [&](const QString&, const Json& arguments, const Reply&) {
        isFinished = arguments["isFinished"].get<bool>();
        // Closes the player from inside its own event, while the plugin is still telling of the
        // end.
        if (isFinished) ask(playingChannel, "close", player);  // at once, as the program does
    });
    ask(playingChannel, "open", {{"player", "7"}, {"file", file.finish()}});
    EXPECT_EQ(ask(recordingChannel, "start", recorder), nullptr);
    // A level shows that the recorder is hearing; played earlier, the tone could be over before
    // that.
    EXPECT_TRUE(QTest::qWaitFor([&] { return levels > 0; }, 10'000));
    EXPECT_EQ(ask(playingChannel, "play", player), nullptr);
    EXPECT_TRUE(QTest::qWaitFor([&] { return isFinished; }, 10'000));
    const auto heard = ask(recordingChannel, "stop", recorder).get<QByteArray>();

    // Coding and the change of rate alter the samples, so the pitch is compared, not the bytes.
    EXPECT_NEAR(frequencyOf(heard, 16'000), 440, 10);
}

// The program was busy, and then gets round to both recordings at once. What the first one has heard is still under way
// when it is thrown away.
TEST_F(PluginsTest, ThrowsARecordingAwayInTheMiddleOfASound) {
    const SoundServer server;
    const auto recorder = [](const char* name) -> Json {
        return {{"recorder", name}, {"sampleRate", 24'000}, {"channels", 1}};
    };
    bool isGone = false;
    // The first recording is cancelled from inside an event of the second, while sound for both is
    // being handled.
    answerChannel(recordingEventsChannel, [&](const QString&, const Json& told, const Reply&) {
        if (told["recorder"] == "second" && !isGone)
            isGone = ask(recordingChannel, "cancel", recorder("first")) == nullptr;
    });
    for (const char* name : {"first", "second"}) EXPECT_EQ(ask(recordingChannel, "start", recorder(name)), nullptr);
    // Sleeps without running the event loop, so that sound piles up for both recordings; the wait
    // below then lets it in.
    QTest::qSleep(300);
    EXPECT_TRUE(QTest::qWaitFor([&] { return isGone; }, 10'000));
}

TEST_F(PluginsTest, SaysWhatIsMissing) {
    EXPECT_EQ(ask(playingChannel, "open", {{"player", "7"}, {"file", QByteArray{}}}), notPossible);
    // Stopping a recorder that was never started is no failure: the answer is just null.
    EXPECT_EQ(ask(recordingChannel, "stop", {{"recorder", "composer"}}), nullptr);
    for (const char* phoneOnly : {pushChannel, appleIdentityChannel, contactsChannel, cameraChannel})
        EXPECT_EQ(ask(phoneOnly, "isOffered"), notAvailable);
    // The fixture's platform is not set as installed, so there are no updates; the next test sets
    // it and gets an answer.
    EXPECT_EQ(ask(updatesChannel, "platform"), notAvailable);
}

TEST_F(PluginsTest, StartsNoInstallerThatNobodySigned) {
    const QTemporaryDir folder;
    const char* const temporary = QSysInfo::kernelType() == "winnt" ? "TMP" : "TMPDIR";
    // Moves the system's temporary folder into the test's own, where the plugin then looks for
    // waiting installers.
    qputenv(temporary, folder.path().toLocal8Bit());
    TestPlatform installed;
    installed.isInstalled = true;
    // Made after the fixture's plugins, these answer the channels from here on, with the platform
    // that counts as installed.
    const Plugins own{window, installed};
    const QString installer = folder.filePath("Tolvi-mise-a-jour/Tolvi-Setup-1.0.37.exe");
    QDir{folder.path()}.mkdir("Tolvi-mise-a-jour");
    // Creates an empty file, which has no signature. Its name alone gives the waiting version:
    // `Tolvi-Setup-1.0.37.exe` is offered as 1.0.37.
    QFile{installer}.open(QFile::WriteOnly);
    EXPECT_EQ(ask(updatesChannel, "platform"), "windows");
    EXPECT_EQ(ask(updatesChannel, "waiting"), Json::array({"1.0.37"}));
    EXPECT_EQ(ask(updatesChannel, "start", {{"version", "1.0.37"}}), notPossible);
    // The refused installer is deleted, so it does not go on waiting.
    EXPECT_EQ(readFile(installer), "missing");
    qunsetenv(temporary);
}

#include "plugins_test.moc"
