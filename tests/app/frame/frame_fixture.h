#pragma once

#include <gmock/gmock.h>

#include <QTemporaryDir>

#include "app/frame/api_client.h"
#include "app/frame/session.h"
#include "app/frame/startup_values.h"
#include "tests/result_of.h"
#include "tests/service/local_service.h"

// A key store in memory, which tells what it was asked.
class FakeKeyStore {
public:
    FakeKeyStore();
    ~FakeKeyStore();

    std::map<QString, QString> texts;
    QStringList calls;      // "read tolvi_session"
    bool isSilent = false;  // holds its answers back until it is told to speak
    bool isBroken = false;
    void speak();

private:
    std::vector<std::function<void()>> held_;
};

// The services under every screen, with a folder, a key store and a service of the test's own. In the end no token may
// have reached the log.
class FrameTest : public testing::Test {
protected:
    FrameTest();
    ~FrameTest() override;

    ApiClient client() const { return providers.read(apiClientProvider); }
    SessionModel newSession(const Login& login = logins::owner);
    void signIn(const Login& login = logins::owner) { resultOf(openSession(providers, newSession(login))); }
    bool isSignedIn() const { return providers.read(sessionProvider).session.has_value(); }

    QTemporaryDir folder;
    LocalService service;
    FakeKeyStore keyStore;
    Providers providers;

private:
    QStringList tokens_;
};
