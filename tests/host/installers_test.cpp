/*
 * Checks how installers are fetched over TLS, kept if the publisher has signed them, started once
 * and cleared away. Each test has a new temporary folder and a local server that replies to any
 * request with the bytes in answer. fetch() and start() turn what happens into a short text, so
 * that a test can compare it with the outcome it expects. Files are also written straight into the
 * folder, past the download, to see what is checked later on.
 */
#include "host/plugins/updates/installers.h"

#include <gmock/gmock.h>
#include <QDir>
#include <QSslKey>
#include <QSslServer>
#include <QSslSocket>
#include <QTemporaryDir>
#include <QTest>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A file that is missing or can't be read gives the same result as an empty one.
QByteArray contentOf(const QString& path) {
    QFile file{path};
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray{};
}

void writeTo(const QString& path, const QByteArray& content) {
    QFile file{path};
    EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
}

struct InstallersTest : testing::Test {
    InstallersTest() {
        // The default configuration holds for the whole process. It has to trust the test's
        // authority before the first fetch, and the destructor puts the old one back for the tests
        // that follow.
        QSslConfiguration trusting = before;
        trusting.setCaCertificates(QSslCertificate::fromPath(authority));
        QSslConfiguration::setDefaultConfiguration(trusting);

        QSslConfiguration own = before;
        own.setLocalCertificate(QSslCertificate::fromPath(SIGNED_PROGRAMS "/server.pem").first());
        own.setPrivateKey(QSslKey{contentOf(SIGNED_PROGRAMS "/server.key"), QSsl::Rsa});
        server.setSslConfiguration(own);
        server.listen(QHostAddress::LocalHost);
        QObject::connect(&server, &QSslServer::pendingConnectionAvailable, [this] {
            QTcpSocket* line = server.nextPendingConnection();
            QObject::connect(line, &QTcpSocket::readyRead, line, [this, line] {
                // The request is dropped unread, and the answer is the one set at this moment.
                // Closing sends what is still waiting first; it also marks the end of a body whose
                // length wasn't announced.
                line->readAll();
                line->write(answer);
                line->disconnectFromHost();
            });
        });
    }
    ~InstallersTest() override { QSslConfiguration::setDefaultConfiguration(before); }

    // Gives “refused” if the call throws before anything is sent, otherwise the code of the
    // failure or the value as JSON, such as “true”. The reply writes into a local, so the wait has
    // to see it arrive.
    QString fetch(const QString& version, const QString& scheme = "https") {
        QString outcome;
        const Reply reply{[&outcome](const Json& value, const auto& failure) {
            outcome = failure ? failure->code : QString{writeJson(value)};
        }};
        try {
            const QUrl address{QString{"%1://127.0.0.1:%2/Tolvi.exe"}.arg(scheme).arg(server.serverPort())};
            installers.fetch(version, address, reply);
        } catch (const std::exception& failure) {
            return "refused";
        }
        EXPECT_TRUE(QTest::qWaitFor([&] { return !outcome.isEmpty(); }, 20'000));
        return outcome;
    }

    // Gives the content of the file at the moment it is handed over to be run, or “nothing” if it
    // never comes to that, whether by an exception or not.
    QByteArray start(const QString& version) {
        QByteArray started = "nothing";
        try {
            installers.start(version, [&](const QString& file, const QStringList& arguments) {
                EXPECT_EQ(arguments, (QStringList{"/VERYSILENT", "/SUPPRESSMSGBOXES", "/NORESTART"}));
                started = contentOf(file);
                return true;
            });
        } catch (const std::exception&) {
        }
        return started;
    }

    QString installerOf(const QString& version) const { return folder + "/Tolvi-Setup-" + version + ".exe"; }
    QStringList files() const { return QDir{folder}.entryList(QDir::AllEntries | QDir::NoDotAndDotDot); }

    // The announced length is apart from the body, so that an answer can promise more than it
    // sends.
    static QByteArray sent(const QByteArray& body, qint64 announced) {
        return "HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(announced) + "\r\n\r\n" + body;
    }

    const QByteArray program = contentOf(SIGNED_PROGRAMS "/publisher.exe");
    const QByteArray strange = contentOf(SIGNED_PROGRAMS "/stranger.exe");
    const QString authority = SIGNED_PROGRAMS "/authority.pem";
    // Read before the constructor's body changes the default. The order below counts too: the
    // folder needs home, and the installers need the folder and the authority.
    const QSslConfiguration before = QSslConfiguration::defaultConfiguration();
    const QTemporaryDir home;
    const QString folder = home.filePath("Tolvi-mise-a-jour");
    QSslServer server;
    QByteArray answer;
    Installers installers{folder, {"Tolvi", authority}};
};

}  // namespace

TEST_F(InstallersTest, KeepsWholeInstallersOfThePublisherOnly) {
    installers.largest = 100'000;
    // One byte is replaced by another, so the length stays right and the signature alone can tell.
    // The other body is one byte over the limit.
    const QByteArray changed = QByteArray{program}.replace(300, 1, "x"), tooLong(100'001, 'x');
    // “not_possible” means that the transfer failed or grew too long, “false” that something
    // arrived whole but isn't a proper installer. A cut body of unknown length looks complete, as
    // the closed line is its only end, so it falls to the later check and gives “false”.
    const struct {
        const char* name;
        QByteArray answer;
        const char* outcome;
    } cases[]{{"a page instead", sent("<html>", 6), "false"},
              {"somebody else's", sent(strange, strange.size()), "false"},
              {"changed on its way", sent(changed, changed.size()), "false"},
              {"cut", sent(program.left(900), program.size()), "not_possible"},
              {"cut, of unknown length", "HTTP/1.1 200 OK\r\n\r\n" + program.left(900), "false"},
              {"too long", "HTTP/1.1 200 OK\r\n\r\n" + tooLong, "not_possible"},
              {"missing", "HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n", "not_possible"},
              {"whole", sent(program, program.size()), "true"}};
    for (const auto& [name, sent, outcome] : cases) {
        answer = sent;
        EXPECT_EQ(fetch("1.0.37"), outcome) << name;
        // The outcome may come before the file is removed, so the test waits for the empty folder.
        const auto isClearedAway = [this] { return files().isEmpty(); };
        if (outcome != std::string{"true"}) EXPECT_TRUE(QTest::qWaitFor(isClearedAway)) << name;
    }
    EXPECT_EQ(contentOf(installerOf("1.0.37")), program);
    // The server has nothing to send now, so “true” can come only from the file that was kept.
    answer.clear();
    EXPECT_EQ(fetch("1.0.37"), "true") << "it is there already";
    EXPECT_EQ(fetch("1.0.38", "http"), "refused");
    // The version becomes part of a file name; one that leads out of the folder is turned down
    // before any request.
    EXPECT_EQ(fetch("../../1.0.38"), "refused");
}

TEST_F(InstallersTest, StartsWhatItHasChecked) {
    QDir{}.mkpath(folder);
    // The file comes from another signer and never went through fetch(), so the check has to be
    // made again at the start.
    writeTo(installerOf("1.0.37"), strange);
    EXPECT_EQ(start("1.0.37"), "nothing");
    EXPECT_THAT(files(), IsEmpty()) << "so that it is asked for anew";

    writeTo(installerOf("1.0.37"), program);
    // Opened before the start and still able to write during it. What is handed over must keep the
    // checked content even when this handle changes the file it was opened on.
    QFile stillWriting{installerOf("1.0.37")};
    ASSERT_TRUE(stillWriting.open(QFile::ReadWrite));
    installers.start("1.0.37", [&](const QString& file, const QStringList&) {
        stillWriting.write(strange);
        stillWriting.flush();
        EXPECT_EQ(contentOf(file), program);
        return true;
    });
    EXPECT_EQ(start("1.0.37"), "nothing") << "each is started once";
}

TEST_F(InstallersTest, ClearsAwayAllButTheInstallersThatWait) {
    EXPECT_THAT(installers.versions(), IsEmpty());
    // A folder may bear the name of an installer and have something in it, so it has to be removed
    // with its content and not be taken for a version.
    QDir{}.mkpath(folder + "/Tolvi-Setup-1.0.40.exe/within");
    for (const char* name : {"Tolvi-Setup-1.0.37.exe", "Tolvi-Setup-1.0.37.EXE", "Tolvi-Setup-1.0.37.1.exe",
                             "Tolvi-Setup-1.0.38.exe.part", ".hidden"})
        writeTo(folder + '/' + name, "x");
    // versions() clears away as it lists, so it has to run before the files are looked at. Another
    // spelling of the ending, a fourth number and an unfinished part don't count as installers.
    EXPECT_THAT(installers.versions(), ElementsAre("1.0.37"));
    EXPECT_THAT(files(), ElementsAre("Tolvi-Setup-1.0.37.exe"));
}
