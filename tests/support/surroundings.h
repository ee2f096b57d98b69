#pragma once

#include <QTemporaryDir>

#include "app/records/account.h"
#include "engine/providers.h"
#include "tests/service/local_service.h"

// A key store in memory, which tells what it was asked.
class FakeKeyStore {
public:
    FakeKeyStore();
    ~FakeKeyStore();

    std::map<QString, QString> texts;
    QStringList calls;      // "read tolvi_session"
    bool isLocked = false;  // nothing is read or written until it is unlocked
    bool isBroken = false;
    void unlock();
    void forgetAsked();  // as when the program is killed

private:
    std::vector<std::function<void()>> asked_;
};

// From now on the program stores its files in this folder.
void keepFilesIn(const QTemporaryDir& folder);

// The program's surroundings in a test: a folder, a key store and a service of the test's own.
struct Surroundings {
    Surroundings();
    ~Surroundings();

    static bool isAllAnswered();  // nothing is on its way from the service, nor from another thread
    // Lets so much time pass, a second at a time: each begins once all is answered.
    static void pass(ManualClock& clock, Millis time);
    SessionModel newSession(const Login& login = logins::owner);
    void storeInAdvance(const SessionModel& session);  // as the last run left it

    QTemporaryDir folder;
    LocalService service;
    FakeKeyStore keyStore;
    Providers providers;
};
