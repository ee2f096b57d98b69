/*
 * Gives a test a key store in memory and points the program's files, temporary files and service
 * address at places of its own. These go through settings of the whole process, so one
 * Surroundings at a time can hold them. Its destructor ends requests and waits for work on other
 * threads before it closes the providers.
 */
#include "tests/support/surroundings.h"

#include <gtest/gtest.h>
#include <QCoreApplication>
#include <QDir>
#include <QNetworkReply>
#include <QStandardPaths>
#include <QTest>

#include "app/core/valid_session.h"
#include "engine/channels/channel_names.h"

FakeKeyStore::FakeKeyStore() {
    answerChannel(keyStoreChannel, [this](const QString& method, const Json& arguments, Reply reply) {
        const auto key = jsonAt(arguments, "key").get<QString>();
        calls += method + ' ' + key;
        if (isBroken) return reply.failure("broken", "the key store is broken");
        // The store changes only when this answer runs, so a locked store keeps writes waiting and
        // forgetAsked() loses them. A key that isn't there reads as null.
        asked_.push_back([=, this] {
            if (method == u"write") texts[key] = jsonAt(arguments, "value").get<QString>();
            if (method == u"delete") texts.erase(key);
            reply.success(method == u"read" && texts.contains(key) ? Json(texts[key]) : Json{});
        });
        if (!isLocked) unlock();
    });
}

FakeKeyStore::~FakeKeyStore() { answerChannel(keyStoreChannel, {}); }

void FakeKeyStore::unlock() {
    isLocked = false;
    // Emptied first, because an answer may ask again and add to `asked_` during the loop.
    for (const auto& answer : std::exchange(asked_, {})) answer();
}

void FakeKeyStore::forgetAsked() { asked_.clear(); }

namespace {

QList<QNetworkReply*> openRequests() { return qApp->findChildren<QNetworkReply*>(); }

}  // namespace

// Every system puts them below a folder of the user, by the program's name.
void keepFilesIn(const QTemporaryDir& folder) {
    // Found once, before the name changes, since the path depends on it. From /home/u/.local/share
    // the folder /tmp/t becomes ../../../../tmp/t, which leads there when it is appended.
    static const QDir usual = QFileInfo{QStandardPaths::writableLocation(QStandardPaths::AppDataLocation)}.dir();
    QCoreApplication::setApplicationName(usual.relativeFilePath(folder.path()));
}

namespace {

// The system's folder for files that it may clear away.
void putTemporaryFilesIn(const QString& folder) {
    for (const char* name : {"TMPDIR", "TMP"}) qputenv(name, folder.toLocal8Bit());
}
const QString& usualTemporaryFolder() {
    static const QString folder = QDir::tempPath();
    return folder;
}

}  // namespace

Surroundings::Surroundings() {
    // Called for its effect: the first call remembers the folder, which must happen before the
    // variables change.
    usualTemporaryFolder();
    putTemporaryFilesIn(folder.path());
    keepFilesIn(folder);
    qputenv("TOLVI_API_BASE_URL", service.url().toUtf8());
}

Surroundings::~Surroundings() {
    for (QNetworkReply* reply : openRequests()) reply->abort();
    // What comes from a file after the closing would make values anew that nobody lets go.
    (void)QTest::qWaitFor([] { return !isWorkOffLoop(); });
    providers.close();
    qunsetenv("TOLVI_API_BASE_URL");
    putTemporaryFilesIn(usualTemporaryFolder());
}

bool Surroundings::isAllAnswered() { return openRequests().isEmpty() && !isWorkOffLoop(); }

void Surroundings::pass(ManualClock& clock, Millis time) {
    // 2.5 s pass as 1 s, 1 s and 0.5 s; what the last step sets off isn't waited for.
    for (; time > 0s; time -= 1s) {
        EXPECT_TRUE(QTest::qWaitFor(isAllAnswered, 20'000));
        clock.advance(std::min<Millis>(time, 1s));
    }
}

SessionModel Surroundings::newSession(const Login& login) { return readRecord<SessionModel>(service.signIn(login)); }

void Surroundings::storeInAdvance(const SessionModel& session) {
    keyStore.texts["tolvi_session"] = jsonText(writeRecord(session));
    setValidSession(session.token);
}
